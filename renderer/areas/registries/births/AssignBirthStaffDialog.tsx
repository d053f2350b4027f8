import { SimpleGrid } from '@mantine/core';
import { findClinicians } from '#areas/patients/shared/care-team/findClinicians';
import { nameWithMark } from '#core/display/babies';
import { READING_TIME } from '#ui/data/tellDone';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import type { Birth } from '../services/birth';
import { assignBirthStaff } from './assignBirthStaff';
import { noteBirthChange } from './noteBirthChange';

const findDoctors = findClinicians('Doctor');
const findNurses = findClinicians('Nurse');

/** Who looks after a newborn from now on. */
export function AssignBirthStaffDialog({ birth, onClose }: { birth: Birth; onClose: () => void }) {
  const name = nameWithMark(birth.name, birth.raw);
  const draft = useDraft({
    first: { doctor: null as FoundStaff | null, nurse: null as FoundStaff | null },
    check: ({ doctor, nurse }) =>
      doctor || nurse ? {} : { doctor: 'Select a doctor and/or a nurse to assign.' },
    save: chosen => assignBirthStaff(birth, chosen),
    done: `Staff assigned to ${name}`,
    failed: 'Failed to assign staff.',
    onDone: problem => {
      noteBirthChange('frontdesk', birth._id);
      if (problem) Toast.warning(problem, READING_TIME);
      onClose();
    },
  });
  return (
    <FormDialog title="Assign staff" sub={name} draft={draft} submit="Assign" onClose={onClose}>
      <SimpleGrid cols={2}>
        <StaffSearch
          label="Doctor"
          description={birth.clinicianName && `Now ${birth.clinicianName}`}
          search={findDoctors}
          {...draft.field('doctor')}
        />
        <StaffSearch
          label="Nurse"
          description={birth.nurseName && `Now ${birth.nurseName}`}
          search={findNurses}
          {...draft.field('nurse')}
        />
      </SimpleGrid>
    </FormDialog>
  );
}
