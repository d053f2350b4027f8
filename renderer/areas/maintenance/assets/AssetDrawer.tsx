/*
 * Shows one asset in a side panel, with its facts, documents, servicing plans and the work orders
 * done on it. The asset is loaded by its id, and the panel stands with a placeholder title until
 * the data arrives. From the foot the user can print the history, raise a work request or, as a
 * supervisor, edit the asset. A work order in the history, and a request just raised, are handed
 * to onOpen, so the caller decides where they appear.
 */
import { Alert, Anchor, Button, Textarea } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatOpsDateShort, formatOpsDayMonth, wallTimeOf } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { SidePanel } from '#ui/page/SidePanel';
import { InlineForm } from '#ui/record/InlineForm';
import type { EntryProps, OpenEntry } from '../dialogs';
import type { MaintenanceAsset } from '../services/maintenanceRecords';
import { isQueuedOffline, maintenanceService } from '../services/maintenanceService';
import { FileList } from '../shared/FileList';
import { fileNameOf } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { ASSET_CONDITIONS, MAINTENANCE_COLLECTIONS, SERVICING_FREQUENCY_LABELS } from '../vocabulary';
import { AssetFormDialog } from './AssetFormDialog';
import '../maintenance.css';

/** One piece of equipment: what it is, how it is serviced, and what was done to it. */
export function AssetDrawer({ id, onClose, onOpen, onNavigate }: EntryProps) {
  const { tz, money, isSupervisor } = useWorkshop();
  // A single value holds which of the three is open, so opening one closes another. The request
  // form stands inside the panel above the facts, while the edit dialog and the print preview are
  // rendered beside the panel.
  const [open, setOpen] = useState<'print' | 'edit' | 'raise'>();
  const close = () => setOpen(undefined);
  // The asset is chosen by id alone, and the maintenance collections are named as the changes that
  // concern it. The same loaded object goes to the edit dialog as its reload, so a saved change
  // can show up here.
  const loaded = useLoaded({
    choice: [id],
    load: signal => maintenanceService.getAsset(id, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  // Undefined until the first load succeeds. Until then the title reads "Asset", the line below it
  // is a non-breaking space, and the foot has no buttons, so neither editing nor printing can
  // start without a record.
  const asset = loaded.data;
  // In the history a job is dated by its completion, or by its issue while it has none, and the
  // day is taken in the facility's time zone. The text is the work done, or the title where
  // nothing was written down. A total cost of 0 leaves the cell blank, but the sum for the year is
  // shown even when it is 0.
  return (
    <>
      <SidePanel
        title={asset?.name ?? 'Asset'}
        sub={asset ? [asset.code, asset.location, asset.trade].filter(Boolean).join('. ') : '\u00a0'}
        onClose={onClose}
        foot={
          asset && (
            <>
              <Button
                variant="default"
                size="xs"
                leftSection={<IconPrinter size={14} />}
                onClick={() => setOpen('print')}
              >
                Print history
              </Button>
              {isSupervisor && (
                <Button variant="default" size="xs" onClick={() => setOpen('edit')}>
                  Edit
                </Button>
              )}
              <Button size="xs" onClick={() => setOpen('raise')}>
                Raise work request
              </Button>
            </>
          )
        }
      >
        <Loaded from={loaded} failed="This asset could not be loaded.">
          {shown => (
            <div className="mt-form">
              {open === 'raise' && <RaiseRequest asset={shown} onOpen={onOpen} onClose={close} />}
              {shown.warning && <Alert color="warning">{shown.warning}</Alert>}
              <div>
                <ASSET_CONDITIONS.Badge of={shown.condition} />
              </div>
              <FactList
                facts={[
                  ['Location', shown.location, true],
                  ['Make and model', [shown.make, shown.model].filter(Boolean).join(', ') || 'Not recorded'],
                  ['Serial', shown.serial || 'Not recorded'],
                  ['Installed', shown.installedYear ?? 'Not recorded'],
                  ['Warranty', shown.warranty || 'Not recorded'],
                  ['Notes', shown.notes, true],
                ]}
              />
              {shown.documents.length > 0 && <FileList files={shown.documents} zone={tz} />}
              <PageCard
                title="Servicing plan"
                tools={
                  isSupervisor && (
                    <Anchor
                      component="button"
                      type="button"
                      size="sm"
                      onClick={() => onNavigate('servicing', { assetId: id })}
                    >
                      Plans
                    </Anchor>
                  )
                }
              >
                {shown.plans.length === 0 && <p className="mt-quiet">No servicing plan yet.</p>}
                {shown.plans.map(plan => (
                  <p key={plan._id} className="mt-plan">
                    {plan.work}, {SERVICING_FREQUENCY_LABELS.label(plan.frequency).toLowerCase()}
                    <small>Next {formatOpsDateShort(plan.nextDue)}</small>
                  </p>
                ))}
              </PageCard>
              <section>
                <h3>History</h3>
                <p className="mt-quiet">
                  This year: {counted(shown.jobsThisYear, 'job')}, {money(shown.costThisYear)}
                </p>
                <table className="mt-lines mt-told">
                  <thead>
                    <tr>
                      <th>Date</th>
                      <th>Job</th>
                      <th>What happened</th>
                      <th>Cost</th>
                    </tr>
                  </thead>
                  <tbody>
                    {shown.orders.map(order => (
                      <tr key={order._id}>
                        <td>{formatOpsDayMonth(wallTimeOf(order.completedAt || order.issuedAt, tz)?.day)}</td>
                        <td>
                          <button
                            type="button"
                            className="mt-link"
                            onClick={() => onOpen({ kind: 'workorder', id: order._id })}
                          >
                            {order.number}
                          </button>
                        </td>
                        <td>{order.workDone || order.title}</td>
                        <td>{order.totalCost ? money(order.totalCost) : ''}</td>
                      </tr>
                    ))}
                    {shown.orders.length === 0 && (
                      <tr>
                        <td colSpan={4}>No work orders yet.</td>
                      </tr>
                    )}
                  </tbody>
                </table>
              </section>
            </div>
          )}
        </Loaded>
      </SidePanel>
      {open === 'edit' && asset && <AssetFormDialog asset={asset} reload={loaded} onClose={close} />}
      {open === 'print' && asset && (
        <PdfPreviewModal
          title={`Asset history ${asset.code}`}
          fileName={fileNameOf(asset.code, 'asset-')}
          load={() => maintenanceService.reportPdf('asset-history', { id })}
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * The asset is the loaded record and not just its id, because its name and location go into the
 * request and its messages.
 */
interface RaiseRequestProps {
  asset: MaintenanceAsset;
  onOpen: OpenEntry;
  onClose: () => void;
}

/**
 * Takes only a description from the user; all else in the request follows from the asset. The
 * draft checks the text, saves it, and then hands over to onDone, which closes the form and may
 * open the new request.
 */
function RaiseRequest({ asset, onOpen, onClose }: RaiseRequestProps) {
  const draft = useDraft({
    first: { description: '' },
    // An empty object means that nothing is wrong. The text is trimmed for this test only: "   "
    // is refused, but " Leaks " is sent with its spaces.
    check: ({ description }) => (description.trim() ? {} : { description: 'What is wrong?' }),
    // The location is copied from the asset as it was loaded, and the priority is "routine" for
    // whatever is raised here. The second argument is a readable name for the request, such as
    // "Request for Pump".
    save: ({ description }) =>
      maintenanceService.createRequest(
        { assetId: asset._id, location: asset.location, description, priority: 'routine' },
        `Request for ${asset.name}`,
      ),
    // An answer without a number gets the plain message, so that the user never reads "undefined
    // raised for Pump".
    done: ({ number }) => (number ? `${number} raised for ${asset.name}.` : 'Request saved'),
    // The form closes after any successful save, whether or not the request can be shown.
    onDone: request => {
      onClose();
      // The request is opened by its id, so an answer without one stays closed. So does one that
      // was queued offline, even if it carries an id.
      if (request._id && !isQueuedOffline(request)) onOpen({ kind: 'request', id: request._id });
    },
  });
  return (
    <PageCard title="Raise a work request">
      <InlineForm draft={draft} submit="Raise request" onClose={onClose}>
        <Textarea
          label="What is wrong"
          autosize
          minRows={2}
          mb="sm"
          autoFocus
          {...draft.field('description')}
        />
      </InlineForm>
    </PageCard>
  );
}
