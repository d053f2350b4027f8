/*
 * Confirms the end of a nurse's shift, lists the beds she covers and lets the user name a nurse
 * who takes them. The choice lives in one draft whose only value, the taker, may stay null. Saving
 * passes the person, the listed bed ids and the optional taker to endCover. The warning and the
 * wording of the submit button both depend on whether a taker is chosen and whether a bed holds a
 * patient.
 */
import { Text } from '@mantine/core';
import type { NurseShiftContext } from '#areas/nursing/services/shiftContext';
import { shiftLabel } from '#areas/tasks/vocabulary';
import { counted } from '#core/display/counts';
import { idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { Row, Rows } from '#ui/page/Rows';
import type { StaffMember } from '../services/staffMember';
import { isSamePerson } from '../services/staffService';
import { endCover } from '../services/workAtHand';

interface EndShiftDialogProps {
  person: StaffMember;
  cover: NurseShiftContext;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** Names the beds and patients that a nurse leaves, and asks who takes them. */
export function EndShiftDialog({ person, cover, reload, onClose }: EndShiftDialogProps) {
  // With five beds of which three have a patientId this is 3. At 0 neither the warning nor the
  // longer button text appears, even without a taker.
  const patients = cover.beds.filter(bed => bed.patientId).length;
  const draft = useDraft({
    first: { taker: null as FoundStaff | null },
    check: ({ taker }): { taker?: string } =>
      taker && isSamePerson(taker, person) ? { taker: 'Choose somebody else.' } : {},
    save: async ({ taker }) => {
      // These ids come from the cover that the dialog lists, so the save names the beds the user
      // was shown.
      const shown = cover.beds.map(({ bedId }) => bedId);
      await endCover(person, shown, taker ? idOf(taker) : undefined).catch(async error => {
        // The cover is read again before the error travels on. Without the rethrow below, the
        // failed save would end as a fulfilled promise and pass for a success.
        await reload.reload();
        throw error;
      });
    },
    done: `${person.name}: shift ended`,
    reload,
    onDone: onClose,
  });
  const isOpen = !draft.values.taker;
  return (
    <FormDialog
      title={`End the shift of ${person.name}?`}
      sub={[cover.wardName, cover.shiftType && shiftLabel(cover.shiftType)].filter(Boolean).join(' · ')}
      draft={draft}
      submit={isOpen && patients > 0 ? 'End shift, beds stay open' : 'End shift'}
      onClose={onClose}
    >
      {cover.beds.length > 0 && (
        <Rows label="Beds" rows={cover.beds} pageSize={8}>
          {bed => (
            <Row key={bed.bedId} title={bed.bedNumber} detail={bed.patientName || 'Nobody lies here'} />
          )}
        </Rows>
      )}
      <StaffSearch
        label="Who takes these beds?"
        placeholder="Search nurses… (optional)"
        staffRole="Nurse"
        {...draft.field('taker')}
      />
      {isOpen && patients > 0 && (
        <Text size="sm" c="critical.7" mt="sm" role="status">
          {`${counted(patients, 'patient')} will have no nurse until somebody is assigned.`}
        </Text>
      )}
    </FormDialog>
  );
}
