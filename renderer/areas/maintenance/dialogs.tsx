/*
 * Keeps a stack of opened maintenance records and forms, and turns the newest entry into what a
 * page shows. Most kinds become a dialog, while a work order becomes a panel beside the list. Each
 * one gets the same open and close functions, so a record can lead to another and closing steps
 * back. The page has to render both the dialog and the panel that the hook returns.
 */
import { type ReactNode, useState } from 'react';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import type { Navigate } from '#ui/shell/views';

/**
 * The dialogs are imported dynamically, so their code is fetched apart from the page that uses
 * this hook.
 */
const WorkRequestDetail = lazyDialog(() =>
  import('./requests/WorkRequestDetail').then(module => module.WorkRequestDetail),
);
const LogRequestDialog = lazyDialog(() =>
  import('./requests/LogRequestDialog').then(module => module.LogRequestDialog),
);
const InspectionReportDialog = lazyDialog(() =>
  import('./inspections/InspectionReportDialog').then(module => module.InspectionReportDialog),
);
const ProcurementDetailDialog = lazyDialog(() =>
  import('./procurement/ProcurementDetailDialog').then(module => module.ProcurementDetailDialog),
);
const ProcurementRequestForm = lazyDialog(() =>
  import('./procurement/ProcurementRequestForm').then(module => module.ProcurementRequestForm),
);
const IssueWorkOrderDialog = lazyDialog(() =>
  import('./jobs/IssueWorkOrderDialog').then(module => module.IssueWorkOrderDialog),
);
const WorkOrderDrawer = lazyDialog(() =>
  import('./jobs/WorkOrderDrawer').then(module => module.WorkOrderDrawer),
);

/** A record that stands above a page of the workshop, or what is made anew there. */
export type MaintenanceDialogEntry =
  | { kind: 'request' | 'inspection' | 'procurement' | 'workorder'; id: string }
  | { kind: 'issue'; requestId?: string }
  | { kind: 'raise'; inspectionId?: string; requestId?: string }
  | { kind: 'log' };

export type OpenEntry = (entry: MaintenanceDialogEntry) => void;

/**
 * Identifies an entry for finding duplicates. Forms have no id of their own, so two "issue"
 * entries count as the same even for different requests.
 */
const nameOf = (entry: MaintenanceDialogEntry) => `${entry.kind} ${'id' in entry ? entry.id : ''}`;

/** One record leads to the next: only the newest is shown, and closing it brings back the one before. */
export function useMaintenanceDialogStack(onNavigate: Navigate) {
  const [stack, setStack] = useState<readonly MaintenanceDialogEntry[]>([]);
  // An entry already in the stack moves to the top instead of standing there twice: with request A
  // below work order B, opening A gives B, then A. The second argument can drop further entries,
  // such as the form that has just been saved.
  const push = (
    entry: MaintenanceDialogEntry,
    isKept: (each: MaintenanceDialogEntry) => boolean = () => true,
  ) => setStack(now => [...now.filter(each => nameOf(each) !== nameOf(entry) && isKept(each)), entry]);
  // Asks first whether unsaved input may be left; on a refusal the stack stays as it was. The save
  // handlers below call push directly, as their form is done.
  const open: OpenEntry = async entry => {
    if (await mayLeave()) push(entry);
  };
  // Closing an empty stack does no harm, since slicing an empty list gives an empty list.
  const close = () => setStack(now => now.slice(0, -1));
  const top = stack.at(-1);
  const frame = { onClose: close, onOpen: open, onNavigate };

  // At most one of these conditions holds, as all look at the same top entry. The key by id gives
  // a second record of the same kind a fresh dialog, without the state of the first.
  let shown: ReactNode = null;
  if (top?.kind === 'request') shown = <WorkRequestDetail key={top.id} id={top.id} {...frame} />;
  if (top?.kind === 'inspection') shown = <InspectionReportDialog key={top.id} id={top.id} {...frame} />;
  if (top?.kind === 'procurement') shown = <ProcurementDetailDialog key={top.id} id={top.id} {...frame} />;
  if (top?.kind === 'log')
    shown = (
      <LogRequestDialog
        onClose={close}
        onSaved={({ _id, number }) => {
          Toast.success(`${number} logged.`);
          push({ kind: 'request', id: _id }, ({ kind }) => kind !== 'log');
        }}
      />
    );
  if (top?.kind === 'raise')
    shown = (
      <ProcurementRequestForm
        inspectionId={top.inspectionId}
        requestId={top.requestId}
        onClose={close}
        onSaved={({ _id, number }) => {
          Toast.success(`${number} saved as a draft.`);
          // Only the form is dropped. An inspection from which it was raised stays below, and
          // closing the draft leads back to it.
          push({ kind: 'procurement', id: _id }, ({ kind }) => kind !== 'raise');
        }}
      />
    );
  if (top?.kind === 'issue')
    shown = (
      <IssueWorkOrderDialog
        requestId={top.requestId}
        onClose={close}
        onIssued={({ _id, number }) => {
          Toast.success(`${number} issued.`);
          // The request goes as well as the form: request and issue become just the work order, so
          // closing that does not return to the request.
          push({ kind: 'workorder', id: _id }, ({ kind }) => kind !== 'issue' && kind !== 'request');
        }}
      />
    );
  // Set only while a work order is on top, when the dialog is null; the two are never shown
  // together.
  const panelId = top?.kind === 'workorder' ? top.id : undefined;
  return {
    open,
    /** Stands once on the page. */
    dialog: shown,
    /** A job stands beside the list: for `WithSidePanel`. */
    panel: panelId ? <WorkOrderDrawer key={panelId} id={panelId} {...frame} /> : null,
    /** The job that is open beside the list. */
    panelId,
  };
}

/** What each dialog of the stack gets. */
export interface EntryProps {
  id: string;
  onClose: () => void;
  onOpen: OpenEntry;
  onNavigate: Navigate;
}
