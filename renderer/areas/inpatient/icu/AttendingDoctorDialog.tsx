import { Text } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';
import { icuPatientName } from './stayFacts';

interface AttendingDoctorDialogProps {
  stay: IcuAdmission;
  onSaved: () => void;
  onClose: () => void;
}

/** Says who looks after somebody in intensive care from now on: critical values reach that doctor. */
export function AttendingDoctorDialog({ stay, onSaved, onClose }: AttendingDoctorDialogProps) {
  const draft = useDraft({
    first: { doctor: null as FoundStaff | null },
    check: ({ doctor }) => (doctor ? {} : { doctor: 'Choose a doctor' }),
    save: ({ doctor }) =>
      // Alerts go to an account; whoever has none is known by the staff record.
      icuAdmissionsService.setAttendingDoctor(idOf(stay), idOf(doctor?.userId) || idOf(doctor)),
    done: 'Attending doctor changed',
    failed: 'Failed to change the attending doctor.',
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const present = asText(stay.attendingDoctorName);
  return (
    <FormDialog
      title="Change attending doctor"
      sub={icuPatientName(stay) || 'Patient'}
      draft={draft}
      submit="Change"
      onClose={onClose}
    >
      {present && (
        <Text size="sm" mb="sm">
          So far: <b>{present}</b>
        </Text>
      )}
      <StaffSearch
        label="Doctor"
        placeholder="Search doctors by name…"
        staffRole="Doctor"
        value={draft.values.doctor}
        onChange={doctor => draft.change({ doctor })}
        error={draft.field('doctor').error}
      />
    </FormDialog>
  );
}
