/*
 * Shows one work order in a side panel, with its facts, the steps that can be taken and a form to
 * print. WorkOrderDrawer loads the order by id and gives it to JobFacts, which displays it, while
 * jobSteps decides which actions stand in the foot. Those actions get the same loaded object to
 * reload by, so that facts and steps come from one record. Links to a request, an inspection or a
 * purchase leave through onOpen as a kind and an id.
 */
import { Alert, Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import type { EntryProps, OpenEntry } from '../dialogs';
import type { MaintenanceWorkOrder } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { FileList } from '../shared/FileList';
import { ActivityList } from '../shared/History';
import { Reported } from '../shared/Reported';
import { MaintenanceStageSteps } from '../shared/StageSteps';
import { byWhom, fileNameOf, firstSentence, formatMaintenanceWhen } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import {
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STATUS_LABELS,
  PROCUREMENT_STATUSES,
} from '../vocabulary';
import { isActionable, peopleOn } from './jobRules';
import { jobSteps, SafetyNote } from './jobSteps';
import '../maintenance.css';

/** One job beside its list: what, how safely, who, and what became of it. */
export function WorkOrderDrawer({ id, onClose, onOpen }: EntryProps) {
  const workshop = useWorkshop();
  // Not enough to show the preview: that needs the order as well, since its title and file name
  // are made from the order's number.
  const [isPrinting, setPrinting] = useState(false);
  // The id is the choice because the load depends on it; another id is another order.
  const loaded = useLoaded({
    choice: [id],
    load: signal => maintenanceService.getWorkOrder(id, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  // Empty until there is an answer, so whatever is drawn outside Loaded has to check for it first:
  // the title, the line below it, the foot and the print preview.
  const order = loaded.data;
  // Servicing is asked about first, so a servicing job is named by its due date even if it has a
  // request. Otherwise the request's number is used, and plain "Work order" is left for a job with
  // neither.
  const belongsTo =
    order &&
    (order.kind === 'servicing'
      ? `Servicing, due ${formatOpsDateShort(order.serviceDue)}`
      : order.request
        ? `For ${order.request.number}`
        : 'Work order');
  // While there is no order, the line below the title holds a no-break space, which keeps its
  // height where an empty text would collapse. The form is asked for by id when the preview loads
  // it, so it is not built from the facts on the screen. The preview stands beside the panel, not
  // in it, and is removed as soon as isPrinting is false.
  return (
    <>
      <SidePanel
        title={order ? `${order.number}, ${firstSentence(order.title).toLowerCase()}` : 'Work order'}
        sub={order ? `${order.location}. ${belongsTo}.` : '\u00a0'}
        onClose={onClose}
        foot={
          order && (
            <>
              <Button
                variant="default"
                size="xs"
                leftSection={<IconPrinter size={14} />}
                onClick={() => setPrinting(true)}
              >
                Print
              </Button>
              <StatusActions
                of={order}
                actions={jobSteps(order, workshop)}
                about={`${order.number} · ${order.location}`}
                reload={loaded}
              />
            </>
          )
        }
      >
        <Loaded from={loaded} failed="This work order could not be loaded.">
          {shown => <JobFacts order={shown} isCopy={loaded.fromCache} onOpen={onOpen} />}
        </Loaded>
      </SidePanel>
      {isPrinting && order && (
        <PdfPreviewModal
          title={`Work order ${order.number}`}
          fileName={fileNameOf(order.number)}
          load={() => maintenanceService.reportPdf('work-order-form', { id })}
          onClose={() => setPrinting(false)}
        />
      )}
    </>
  );
}

/**
 * The keys are looked up in recordsUpdated, so they have to be spelled as they are there. Their
 * order here is the order in which the labels are listed.
 */
const UPDATED = {
  asset: 'Asset history',
  drawings: 'Drawings',
  manuals: 'Manual',
  paper: 'Paper copy',
} as const;

interface JobFactsProps {
  order: MaintenanceWorkOrder;
  /**
   * Whether the order came from the cache. Only the history is told.
   */
  isCopy: boolean;
  onOpen: OpenEntry;
}

function JobFacts({ order, isCopy, onOpen }: JobFactsProps) {
  // The zone is for points in time, such as startedAt and completedAt. plannedDate and serviceDue
  // are plain days and are formatted without it, so no zone can move them to the day before or
  // after.
  const { tz, currency, money } = useWorkshop();
  const { request, inspection, procurement, asset, status, recordsUpdated, partsUsed } = order;
  // Object.keys is typed as plain strings, hence the cast back to the known names. With asset and
  // manuals set this gives "Asset history, Manual"; with nothing set it is empty, and "None" is
  // shown instead.
  const updated = (Object.keys(UPDATED) as (keyof typeof UPDATED)[])
    .filter(name => recordsUpdated[name])
    .map(name => UPDATED[name])
    .join(', ');
  // A missing request or inspection leaves undefined in the list, and it has to go before the
  // buttons take kind, id and number out of each entry. The const assertions keep each kind a
  // literal, which onOpen needs to tell the entries apart; a plain string would not do.
  const links = [
    request && ({ kind: 'request', id: request._id, number: request.number } as const),
    inspection && ({ kind: 'inspection', id: inspection._id, number: inspection.number } as const),
  ].filter(each => each !== undefined);
  // The stages are shown only for a job that came from a request. Materials from the inspection
  // follow isActionable and not the status alone, so they disappear once the job is completed on
  // this computer, even if that is still to be sent. "Work done" goes by the status. "Recorded by"
  // is filled only when somebody other than the doer recorded it. In the parts table a colSpan of
  // 3 puts the sums below the fourth column, Cost, and the total is the order's own totalCost, not
  // a sum of the lines made here.
  return (
    <div className="mt-form">
      {request && (
        <MaintenanceStageSteps
          stage={status === 'completed' ? 'completion' : 'work_order'}
          skipInspection={!inspection}
          skipProcurement={!order.procurementId}
        />
      )}
      {order.savedHere === 'completed' && (
        <Alert color="warning">
          Completed on this computer. It is sent when the connection returns, and the requester is then asked
          to confirm.
        </Alert>
      )}
      {order.savedHere === 'started' && (
        <Alert color="warning">Started on this computer. It is sent when the connection returns.</Alert>
      )}
      {status === 'waiting_parts' && procurement && (
        <Alert color="warning">
          Waiting for parts:{' '}
          <button
            type="button"
            className="mt-link"
            onClick={() => onOpen({ kind: 'procurement', id: procurement._id })}
          >
            {procurement.number}
          </button>{' '}
          is {PROCUREMENT_STATUSES.label(procurement.status).toLowerCase()}.
        </Alert>
      )}
      {order.safety && <SafetyNote safety={order.safety} />}
      <div className="mt-title">
        <MAINTENANCE_PRIORITY_LABELS.Badge of={order.priority} />
        <MAINTENANCE_STATUS_LABELS.Badge of={status} />
        {order.overdue && <Tag color="critical">Overdue</Tag>}
      </div>
      <FactList
        facts={[
          ['Work to do', order.scope || order.title, true],
          ['Assigned', peopleOn(order) || 'Not assigned', true],
          [
            'Planned',
            order.plannedDate
              ? `${formatOpsDateShort(order.plannedDate)} ${order.plannedStart}`.trim()
              : 'Not planned',
          ],
          ['Started', formatMaintenanceWhen(order.startedAt, tz) || 'Not yet'],
          ['Estimated hours', order.estimatedHours],
          ['Trade', order.trade],
          ['Asset', asset && `${asset.code} ${asset.name}`, true],
          [
            'Inspection',
            inspection && [inspection.number, inspection.findings].filter(Boolean).join(', '),
            true,
          ],
          ['Issued', byWhom(order.issuedByName, order.issuedAt, tz), true],
          ['Cancelled because', order.cancelReason, true],
        ]}
      />
      {links.length > 0 && (
        <div className="mt-title">
          {links.map(({ kind, id, number }) => (
            <button key={id} type="button" className="mt-link" onClick={() => onOpen({ kind, id })}>
              Open {number}
            </button>
          ))}
        </div>
      )}
      {request && <Reported of={request} zone={tz} />}
      {order.attachments.length > 0 && <FileList files={order.attachments} zone={tz} />}
      {isActionable(order) && inspection && inspection.materials.length > 0 && (
        <table className="mt-lines">
          <thead>
            <tr>
              <th>Materials from the inspection</th>
              <th>Qty</th>
            </tr>
          </thead>
          <tbody>
            {inspection.materials.map(({ id, name, qty, unit }) => (
              <tr key={id || name}>
                <td>{name}</td>
                <td>
                  {qty} {unit}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {status === 'completed' && (
        <section>
          <h3>Work done</h3>
          <FactList
            facts={[
              ['What was done', order.workDone, true],
              ['Done by', byWhom(order.doneByName, order.completedAt, tz), true],
              ['Hours', order.hours],
              ['Recorded by', order.recordedByName !== order.doneByName && order.recordedByName],
              ['Records updated', updated || 'None', true],
            ]}
          />
          <table className="mt-lines">
            <thead>
              <tr>
                <th>Part</th>
                <th>Qty</th>
                <th>From</th>
                <th>Cost</th>
              </tr>
            </thead>
            <tbody>
              {partsUsed.map(({ name, qty, from, cost }) => (
                <tr key={`${name} ${from} ${cost}`}>
                  <td>{name}</td>
                  <td>{qty}</td>
                  <td>{from}</td>
                  <td>{money(cost)}</td>
                </tr>
              ))}
              {partsUsed.length === 0 && (
                <tr>
                  <td colSpan={4}>No parts used.</td>
                </tr>
              )}
            </tbody>
            <tfoot>
              {Boolean(order.otherCost) && (
                <tr>
                  <td colSpan={3}>Other costs</td>
                  <td>{money(order.otherCost)}</td>
                </tr>
              )}
              <tr>
                <td colSpan={3}>Total cost</td>
                <td>{money(order.totalCost)}</td>
              </tr>
            </tfoot>
          </table>
          {order.invoices.length > 0 && <FileList files={order.invoices} zone={tz} currency={currency} />}
        </section>
      )}
      <section>
        <h3>History</h3>
        <ActivityList items={order.history} zone={tz} isCopy={isCopy} />
      </section>
    </div>
  );
}
