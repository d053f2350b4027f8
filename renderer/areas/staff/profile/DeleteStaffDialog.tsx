/*
 * Asks for confirmation before a person is removed from the staff, after counting the patients,
 * beds, tasks and shifts they would leave. If there are patients, a doctor can be chosen to take
 * them. Confirming hands the patients over first and then removes the person; only after both does
 * the caller hear of it through `onDeleted`.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { Toast } from '#ui/feedback/Toast';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import type { StaffMember } from '../services/staffMember';
import { isSamePerson, resolveStaffUserId, staffService } from '../services/staffService';
import { type CaredFor, handOver, leftBehindText, loadLeftBehind } from '../services/workAtHand';

interface DeleteStaffDialogProps {
  person: StaffMember;
  onClose: () => void;
  onDeleted: (person: StaffMember) => void;
}

/**
 * A 404 means the record is already gone, which is the result wanted, so it counts as success. Any
 * other error is passed on and reaches `removal`.
 */
async function remove({ _id }: StaffMember): Promise<void> {
  try {
    await staffService.delete(_id);
  } catch (error) {
    // Somebody else was faster.
    if (statusOf(error) !== 404) throw error;
  }
}

const WAITS_MS = 12_000;

/** Asks before somebody is taken from the staff, says what they leave to nobody, and who takes a doctor's patients. */
export function DeleteStaffDialog({ person, onClose, onDeleted }: DeleteStaffDialogProps) {
  // The delete button is disabled while this loads. If the count fails, the text says so and
  // deleting is still possible.
  const left = useLoaded({ choice: [person._id], load: signal => loadLeftBehind(person, signal) });
  const [taker, setTaker] = useState<FoundStaff | null>(null);
  const name = person.name || 'this staff member';
  // Empty while loading and after a failed count, so the search for a doctor appears only once
  // there are patients to pass on.
  const patients: readonly CaredFor[] = left.data?.patients ?? [];
  // The search may return the very person being removed; choosing them shows an error and disables
  // the delete button.
  const isSelf = taker !== null && isSamePerson(taker, person);
  const removal = useAction(
    async () => {
      // First the patients: nobody is without a doctor between the two steps.
      if (taker) await handOver(patients, resolveStaffUserId(taker));
      // Not reached if the handover throws: the person then stays on the staff. Without a taker
      // this is the only step.
      await remove(person);
    },
    {
      done: 'Staff member deactivated successfully',
      failed: 'Could not delete staff member. Please try again.',
      reload: left,
      // `waits` is set when the removal has yet to reach the server; the warning then stays for
      // twelve seconds. The caller is told in either case.
      onDone: (_result, waits) => {
        if (waits) Toast.warning(`${name} can still sign in until this computer is back online.`, WAITS_MS);
        onDeleted(person);
      },
    },
  );
  // Once a taker is chosen, the sentence about what is left behind is built with an empty patient
  // list and so speaks only of the rest.
  return (
    <Dialog
      title="Delete staff member"
      sub={[person.role, person.department, person.employeeId].filter(Boolean).join(' · ')}
      size={480}
      onClose={onClose}
      busy={removal.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={removal.busy} data-autofocus>
            Cancel
          </Button>
          <Button
            color="red"
            loading={removal.busy}
            disabled={left.loading || isSelf}
            onClick={() => void removal.run()}
          >
            Yes, Delete
          </Button>
        </>
      )}
    >
      <Text fw={500}>{`Remove ${name} from the staff of this facility?`}</Text>
      <Text size="sm" my="xs">
        They can no longer sign in here. What they have written stays under their name.
      </Text>
      <Text size="sm" fw={500} mb="sm" role="status">
        {left.data
          ? leftBehindText(taker ? { ...left.data, patients: [] } : left.data)
          : left.loading
            ? 'Counting what they leave behind…'
            : 'Their patients, beds, tasks and shifts could not be counted.'}
      </Text>
      {patients.length > 0 && (
        <StaffSearch
          label={`Who takes their ${patients.length === 1 ? 'patient' : `${patients.length} patients`}?`}
          placeholder="Search doctors… (optional)"
          staffRole="Doctor"
          value={taker}
          onChange={setTaker}
          error={isSelf ? 'Choose somebody else.' : undefined}
        />
      )}
      <ActionError of={removal} />
    </Dialog>
  );
}
