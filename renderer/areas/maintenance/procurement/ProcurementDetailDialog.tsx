/*
 * Shows one purchase in full, with the steps open to whoever looks at it. The id drives a load,
 * and its result feeds the title, the footer actions and the body; the workshop from context
 * supplies the time zone, the currency and what `purchaseSteps` needs to choose the actions. The
 * same loaded object goes to `StatusActions` as its `reload`, which ties a step taken there to the
 * data shown here. It has to be rendered where a workshop is provided, as the approvals page does
 * with `MaintenanceStart`.
 */
import { Alert, Button } from '@mantine/core';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { FactList } from '#ui/page/FactList';
import type { OpenEntry } from '../dialogs';
import { maintenanceService } from '../services/maintenanceService';
import { FileList } from '../shared/FileList';
import { ActivityList } from '../shared/History';
import { byWhom } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { MAINTENANCE_COLLECTIONS, PROCUREMENT_KINDS, PROCUREMENT_STATUSES } from '../vocabulary';
import { PurchaseLines } from './PurchaseLines';
import { placeOf } from './purchaseRules';
import { purchaseSteps } from './purchaseSteps';
import '../maintenance.css';

interface ProcurementDetailDialogProps {
  /**
   * Part of the load's `choice`, so it decides which purchase is fetched. The approvals page also
   * uses it as the React key, which gives another purchase a new dialog with state of its own.
   */
  id: string;
  onClose: () => void;
  /** Leads to the request and the inspection behind it, where those can be opened. */
  onOpen?: OpenEntry;
}

/** One purchase: what, why, from whom, and its next step for whoever looks at it. */
export function ProcurementDetailDialog({ id, onClose, onOpen }: ProcurementDetailDialogProps) {
  // Passed whole to `purchaseSteps`, so the steps offered depend on the provider around the
  // dialog. Under the approvals page `isSupervisor` is false, even for a user who is a supervisor
  // elsewhere.
  const workshop = useWorkshop();
  const { tz, currency } = workshop;
  const loaded = useLoaded({
    choice: [id],
    // The signal is handed on to the service so that the request can be aborted when its answer is
    // no longer wanted.
    load: signal => maintenanceService.getProcurement(id, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  // Undefined until the first answer. The title and footer stand outside `Loaded`, so they must
  // cope with that: the title falls back to a general name, and the actions are left out.
  const purchase = loaded.data;
  // Both can be missing on a loaded purchase too, for example one raised by hand. The subtitle
  // then uses `placeOf` instead of the request's number and location, and the sections and facts
  // that depend on them stay empty or hidden.
  const { request, inspection } = purchase ?? {};
  // Quotes keep their heading even when there are none, with a text saying so, while invoices
  // appear only once there is one. The links to the inspection and the request need `onOpen` as
  // well as the record; the approvals page passes no `onOpen`, so there the inspection can be read
  // but not opened. "Ordered" is filled only when `orderedAt` is set, so no name appears beside an
  // empty time.
  return (
    <Dialog
      title={
        <span className="mt-title">
          {purchase?.number ?? 'Procurement request'}{' '}
          {purchase && <PROCUREMENT_STATUSES.Badge of={purchase.status} />}
        </span>
      }
      sub={request ? `${request.number} · ${request.location}` : purchase && placeOf(purchase)}
      size={960}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" size="sm" mr="auto" onClick={onClose}>
            Close
          </Button>
          {purchase && (
            <StatusActions
              of={purchase}
              actions={purchaseSteps(purchase, workshop)}
              about={`${purchase.number} · ${purchase.lines.map(({ name }) => name).join(', ')}`}
              reload={loaded}
              size="sm"
            />
          )}
        </>
      }
    >
      <Loaded from={loaded} failed="This purchase could not be loaded.">
        {shown => (
          <div className="mt-sheet">
            <div>
              {shown.savedHere && (
                <Alert color="warning" mb="sm">
                  Goods received are saved on this computer. They are sent when the connection returns.
                </Alert>
              )}
              {shown.status === 'returned' && (
                <Alert color="warning" mb="sm">
                  <b>Sent back by {shown.decidedByName}:</b> {shown.decisionNote}
                </Alert>
              )}
              <PurchaseLines purchase={shown} />
              <h3 style={{ marginTop: 16 }}>Quotes</h3>
              <FileList files={shown.quotes} zone={tz} currency={currency} empty="No quotes attached." />
              {shown.invoices.length > 0 && (
                <>
                  <h3 style={{ marginTop: 16 }}>Invoices</h3>
                  <FileList files={shown.invoices} zone={tz} currency={currency} />
                </>
              )}
              {inspection && (
                <>
                  <h3 style={{ marginTop: 16 }}>Inspection {inspection.number}</h3>
                  <p className="mt-quiet">
                    {inspection.findings} {inspection.inspectorName && `(${inspection.inspectorName})`}
                  </p>
                  {inspection.attachments.length > 0 && <FileList files={inspection.attachments} zone={tz} />}
                  {onOpen && (
                    <button
                      type="button"
                      className="mt-link"
                      onClick={() => onOpen({ kind: 'inspection', id: inspection._id })}
                    >
                      Open {inspection.number}
                    </button>
                  )}
                </>
              )}
              {request && onOpen && (
                <p>
                  <button
                    type="button"
                    className="mt-link"
                    onClick={() => onOpen({ kind: 'request', id: request._id })}
                  >
                    Open {request.number}
                  </button>
                </p>
              )}
            </div>
            <aside>
              <FactList
                facts={[
                  ['Fault', request?.description, true],
                  ['For', PROCUREMENT_KINDS.label(shown.kind), true],
                  ['Supplier', shown.supplierName || 'Not chosen yet', true],
                  ['Needed by', formatOpsDateShort(shown.neededBy), true],
                  ['Why', shown.reason, true],
                  ['Raised', byWhom(shown.createdByName, shown.createdAt, tz), true],
                  ['Ordered', shown.orderedAt && byWhom(shown.orderedByName, shown.orderedAt, tz), true],
                  ['Expected on', formatOpsDateShort(shown.expectedOn), true],
                ]}
              />
              <h3>Latest</h3>
              <ActivityList items={shown.history} zone={tz} isCopy={loaded.fromCache} />
            </aside>
          </div>
        )}
      </Loaded>
    </Dialog>
  );
}
