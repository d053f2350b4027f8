import { Dialog } from '#ui/dialogs/Dialog';
import type { OrderPatient } from '../shared/orderTypes';

/** A visit that stays open across several saves. */
export interface OpenVisit {
  id: string;
  draft?: unknown;
}

export interface OutpatientVisitFormProps {
  patient: OrderPatient;
  openVisit?: OpenVisit;
  onSaved?: (result: { keptOpen: boolean }) => void;
  onClose: () => void;
}

export const OutpatientVisitForm = ({ onClose }: OutpatientVisitFormProps) => (
  <Dialog title="New Visit" onClose={onClose}>
    Recording a visit is not available yet.
  </Dialog>
);
