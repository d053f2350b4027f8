/*
 * Opens a dialog that searches for a patient and hands the one found to the caller, reshaped so
 * that the composer finds id, name and number under the keys it reads. The dialog does not close
 * itself after a pick; that is up to the caller.
 */
import { Dialog } from '#ui/dialogs/Dialog';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import type { ReferredPatient } from './ReferralComposer';

interface NewReferralPatientPickerProps {
  onPick: (patient: ReferredPatient) => void;
  onClose: () => void;
}

/** A found patient as the composer takes them. */
export const normalizeReferralPatient = (patient: FoundPatient): ReferredPatient => ({
  ...patient,
  _id: patient._id || patient.id,
  name: patientName(patient),
  mrn: patientNumber(patient),
});

/** Whom a new referral is about, where nobody is open yet. */
export function NewReferralPatientPicker({ onPick, onClose }: NewReferralPatientPickerProps) {
  // The value stays null because a pick is passed on at once and not shown here; an emptied search
  // reports nothing.
  return (
    <Dialog title="New Referral — choose the patient" size={520} onClose={onClose}>
      <PatientSearch
        label="Patient"
        description="Search for the patient you are referring."
        none="No patients found at this facility."
        placeholder="Name, Velto ID / MRN or phone (at least 2 characters)"
        value={null}
        onChange={found => found && onPick(normalizeReferralPatient(found))}
      />
    </Dialog>
  );
}
