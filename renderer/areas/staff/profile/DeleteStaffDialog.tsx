import { Button, Text } from '@mantine/core';
import { statusOf } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import type { StaffMember } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { leftBehindText, loadLeftBehind } from './workAtHand';

interface DeleteStaffDialogProps {
  person: StaffMember;
  onClose: () => void;
  onDeleted: (person: StaffMember) => void;
}

async function remove({ _id }: StaffMember): Promise<void> {
  try {
    await staffService.delete(_id);
  } catch (error) {
    // Somebody else was faster.
    if (statusOf(error) !== 404) throw error;
  }
}

/** Asks before somebody is taken from the staff, and says what they leave to nobody. */
export function DeleteStaffDialog({ person, onClose, onDeleted }: DeleteStaffDialogProps) {
  const left = useLoaded({ choice: [person._id], load: signal => loadLeftBehind(person, signal) });
  const name = person.name || 'this staff member';
  const removal = useAction(() => remove(person), {
    done: `${name} removed from the staff`,
    failed: 'Could not delete staff member. Please try again.',
    onDone: () => onDeleted(person),
  });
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
            disabled={left.loading}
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
      <Text size="sm" fw={500} role="status">
        {left.data
          ? leftBehindText(left.data)
          : left.loading
            ? 'Counting their beds, tasks and shifts…'
            : 'Their beds, tasks and shifts could not be counted.'}
      </Text>
      <ActionError of={removal} />
    </Dialog>
  );
}
