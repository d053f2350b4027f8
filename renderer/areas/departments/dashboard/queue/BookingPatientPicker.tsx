import { Button } from '@mantine/core';
import { Dialog } from '#ui/dialogs/Dialog';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';

interface BookingPatientPickerProps {
  onPick: (patient: FoundPatient) => void;
  onCancel: () => void;
}

/** Chooses for whom an appointment is booked. */
export const BookingPatientPicker = ({ onPick, onCancel }: BookingPatientPickerProps) => (
  <Dialog
    title="Book appointment — choose a patient"
    onClose={onCancel}
    foot={
      <Button variant="default" onClick={onCancel}>
        Cancel
      </Button>
    }
  >
    <PatientSearch
      label="Patient"
      placeholder="Search patients by name, MRN or ID"
      autoFocus
      mb="md"
      value={null}
      onChange={found => found && onPick(found)}
    />
  </Dialog>
);
