/*
 * Lets the owner of a shift propose it to one colleague. The people for the role of the shift are
 * loaded first, and until they are there a plain dialog shows the loading text or the failure; an
 * empty list gets a plain dialog as well. Otherwise a form opens whose search runs over the loaded
 * people without asking the server again. Sending goes through the draft, which is also given the
 * reload and the closing of the dialog.
 */
import { Text, Textarea } from '@mantine/core';
import { holdsTyped } from '#core/kit/searchText';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { PersonCell } from '#ui/people/PersonCell';
import { type RosterShift, rosterService } from '../../services/rosterService';
import type { StaffMember } from '../../services/staffMember';
import { loadColleagues, ownIdentity } from './loadColleagues';
import { withReasons } from './rosterRefusals';
import { describeShift, shiftTimes } from './shiftRules';

interface SwapRequestDialogProps {
  shift: RosterShift;
  /** Everything by which lists may name the signed-in person. */
  ownIds: readonly string[];
  reload: () => Promise<void>;
  onClose: () => void;
}

interface SwapForm {
  colleague: StaffMember | null;
  note: string;
}

const nameOf = ({ name, email }: StaffMember) => name || email || 'Colleague';

/** Two colleagues may have one name. */
const toldApart = (person: StaffMember) =>
  [person.email || person.role, person.employeeId && `ID: ${person.employeeId}`].filter(Boolean).join(' · ');
/**
 * Stands for the person in the field and is part of what the search matches, so it adds a mark to
 * the name, the email first and the employee ID where there is no email: a name with ID 12 ends in
 * "[ID: 12]". The mark is dropped when there is no name, since nameOf then falls back to the
 * email, which would stand there twice.
 */
const chosenText = (person: StaffMember) => {
  const mark = person.email ? `(${person.email})` : person.employeeId && `[ID: ${person.employeeId}]`;
  return [nameOf(person), person.name && mark].filter(Boolean).join(' ');
};

/** Asks one colleague to take a shift. */
export function SwapRequestDialog({ shift, ownIds, reload, onClose }: SwapRequestDialogProps) {
  const role = shift.roleRequired;
  const colleagues = useLoaded({
    choice: [role],
    load: signal => loadColleagues(role, ownIdentity(ownIds), signal),
  });
  const draft = useDraft<SwapForm, unknown>({
    first: { colleague: null, note: '' },
    // An empty object means that nothing is wrong. The note is optional and is not looked at.
    check: ({ colleague }) => (colleague ? {} : { colleague: 'Pick a colleague from the list first.' }),
    // The note is trimmed, and one of blanks alone leaves reason out of the request instead of
    // sending an empty text.
    save: ({ colleague, note }) =>
      withReasons(() =>
        rosterService.proposeSwap({
          requesterSlotId: shift._id,
          counterpartyId: colleague?._id ?? '',
          ...(note.trim() && { reason: note.trim() }),
        }),
      ),
    done: 'Shift swap proposed. Your colleague has been notified.',
    failed: reason => `Could not propose swap: ${reason || 'unexpected error'}`,
    reload: { reload },
    onDone: onClose,
  });
  const title = 'Ask a colleague to take this shift';
  const sub = [describeShift(shift), shiftTimes(shift)].filter(Boolean).join(' ');
  const people = colleagues.data;

  // The early returns have to stay below the hooks, because React needs the same hooks in the same
  // order at each render. As they test for data before the error, a failure does not replace the
  // form while loaded people are at hand.
  if (!people) {
    return (
      <Dialog title={title} sub={sub} size={480} onClose={onClose}>
        {colleagues.error ? (
          <LoadFailed
            error={colleagues.error}
            what="Could not load colleagues."
            onRetry={colleagues.reload}
            busy={colleagues.loading}
          />
        ) : (
          <Text c="dimmed">Loading colleagues…</Text>
        )}
      </Dialog>
    );
  }
  // Without anybody to pick, the check of the draft would refuse each attempt, so there is no form
  // to send.
  if (people.length === 0) {
    return (
      <Dialog title={title} sub={sub} size={480} onClose={onClose}>
        <Text>Nobody else with this role is set up at this facility.</Text>
      </Dialog>
    );
  }
  // The search adds the employeeId to the chosen text, because that text leaves the ID out for
  // people who have an email.
  return (
    <FormDialog title={title} sub={sub} size={480} draft={draft} submit="Send request" onClose={onClose}>
      <Text size="sm" mb="md">
        They are asked first. If they agree, a manager approves it on the Roster Board, and only then does the
        shift move to them.
      </Text>
      <RecordSearch
        label={`Colleague (${role || 'same role'})`}
        placeholder="Search by name"
        what="colleagues"
        atOnce
        required
        mb="md"
        search={async typed =>
          people.filter(person => holdsTyped(`${chosenText(person)} ${person.employeeId}`, typed))
        }
        itemKey={person => person._id}
        itemName={chosenText}
        drawItem={person => <PersonCell name={nameOf(person)} detail={toldApart(person)} />}
        {...draft.field('colleague')}
      />
      <Textarea label="Note (optional)" rows={2} maxLength={300} {...draft.field('note')} />
    </FormDialog>
  );
}
