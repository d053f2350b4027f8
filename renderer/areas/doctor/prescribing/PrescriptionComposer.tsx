import { Dialog } from '#ui/dialogs/Dialog';
import type { OrderPatient, VisitLink } from '../shared/orderTypes';

export interface PrescriptionComposerProps {
  patient: OrderPatient;
  visitLink?: VisitLink;
  /** At least one medicine was ordered and signed. */
  onPrescribed?: () => void;
  onClose: () => void;
}

export const PrescriptionComposer = ({ onClose }: PrescriptionComposerProps) => (
  <Dialog title="Prescribe Medication" onClose={onClose}>
    Prescribing is not available yet.
  </Dialog>
);
