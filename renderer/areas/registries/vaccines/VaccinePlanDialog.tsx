import { Dialog } from '#ui/dialogs/Dialog';
import { VaccinePlanPanel } from '../shared/VaccinePlanPanel';

interface VaccinePlanDialogProps {
  patientId: string;
  /** With the mark that tells twins apart. */
  name: string;
  mrn?: string;
  onChanged?: () => void;
  onClose: () => void;
}

/** A child's plan over a screen that is about something else. */
export const VaccinePlanDialog = ({ patientId, name, mrn, onChanged, onClose }: VaccinePlanDialogProps) => (
  <Dialog title={`${name || 'Baby'} — vaccine plan`} sub={mrn} size={1180} onClose={onClose}>
    <VaccinePlanPanel patientId={patientId} childName={name} childMrn={mrn} onChanged={onChanged} />
  </Dialog>
);
