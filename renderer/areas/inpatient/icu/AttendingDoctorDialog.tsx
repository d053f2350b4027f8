import { Text } from '@mantine/core';
import { getUserDisplayName } from '#core/display/names';
import { asText, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { PersonCell } from '#ui/people/PersonCell';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';

interface AttendingDoctorDialogProps {
  stay: IcuAdmission;
  onSaved: () => void;
  onClose: () => void;
}

const nameOf = (doctor: FoundStaff) => getUserDisplayName(doctor, 'This doctor');

function checkDoctor({ doctor }: { doctor: FoundStaff | null }): { doctor?: string } {
  if (!doctor) return { doctor: 'Choose a doctor' };
  // Critical values go to an account: without one, nobody would hear of them.
  return idOf(doctor.userId)
    ? {}
    : { doctor: `${nameOf(doctor)} has no account, so that no alert would arrive. Choose another doctor.` };
}

/** Says who looks after somebody in intensive care from now on: critical values reach that doctor. */
export function AttendingDoctorDialog({ stay, onSaved, onClose }: AttendingDoctorDialogProps) {
  const draft = useDraft({
    first: { doctor: null as FoundStaff | null },
    check: checkDoctor,
    save: ({ doctor }) => icuAdmissionsService.setAttendingDoctor(idOf(stay), idOf(doctor?.userId)),
    done: 'Attending doctor changed',
    failed: 'Failed to change the attending doctor.',
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const present = stay.attendingDoctorName;
  return (
    <FormDialog
      title="Change attending doctor"
      sub={stay.patient.name || 'Patient'}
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
        drawItem={doctor => (
          <PersonCell
            name={nameOf(doctor)}
            detail={idOf(doctor.userId) ? asText(doctor.role) : 'No account: alerts do not arrive'}
          />
        )}
        value={draft.values.doctor}
        onChange={doctor => draft.change({ doctor })}
        error={draft.field('doctor').error}
      />
    </FormDialog>
  );
}
