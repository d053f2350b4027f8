/*
 * Asks for an email or username and links that existing account to the current facility.
 * Submitting trims the entry, refuses an empty one, and otherwise runs the link action, whose
 * answer is read into a staff member. The dialog then stays open with a confirmation and an empty
 * field, so another person can be added straight away.
 */
import { Button, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { getFacilityName } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { type StaffMember, staffMemberOf } from '../services/staffMember';
import { staffService } from '../services/staffService';

interface AddExistingStaffDialogProps {
  onClose: () => void;
  onAdded?: (person: StaffMember) => void;
}

/** Lets somebody who works at another hospital work here too, with the account that they have. */
export function AddExistingStaffDialog({ onClose, onAdded }: AddExistingStaffDialogProps) {
  const [typed, setTyped] = useState('');
  // Holds only the complaint about an empty entry. A failed request is kept by the action and
  // shown by ActionError.
  const [problem, setProblem] = useState('');
  // Besides the confirmation, this decides whether the left button reads Close or Cancel.
  const [added, setAdded] = useState<StaffMember>();
  const place = getFacilityName() || 'this facility';
  const link = useAction(async (who: string) => staffMemberOf.written(await staffService.linkExisting(who)), {
    done: false,
    failed: 'Could not add this staff member.',
    onDone: person => {
      setTyped('');
      setAdded(person);
      onAdded?.(person);
    },
  });
  const submit = () => {
    const who = typed.trim();
    // Cleared before the check, so the last person's confirmation does not stand beside a new
    // error or a running request.
    setAdded(undefined);
    if (!who) return setProblem('Enter their email or username.');
    void link.run(who);
  };
  // Empty texts are passed over as well as missing ones: the name comes first, then the email,
  // then a general phrase.
  const who = added && (added.name || added.email || 'This person');
  return (
    <Dialog
      title="Add existing staff"
      size={480}
      onClose={onClose}
      onSubmit={submit}
      busy={link.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={link.busy}>
            {added ? 'Close' : 'Cancel'}
          </Button>
          <Button type="submit" loading={link.busy}>
            Add to facility
          </Button>
        </>
      )}
    >
      <Text size="sm" mb="sm">
        For a doctor or nurse who already works at another hospital or clinic on Velto. They keep their
        account and password, and can switch to <b>{place}</b> from their Settings.
      </Text>
      <TextInput
        label="Email or username"
        placeholder="name@hospital.org"
        data-autofocus
        value={typed}
        error={problem}
        onChange={event => {
          // Typing clears both kinds of error, but the last confirmation stays until the next
          // submit.
          setTyped(event.currentTarget.value);
          setProblem('');
          link.clearError();
        }}
      />
      <ActionError of={link} />
      {added && (
        <Text size="sm" c="good.8" mt="sm" role="status">
          {`${who}${added.role ? ` (${added.role})` : ''} was added to ${place}.`}
        </Text>
      )}
    </Dialog>
  );
}
