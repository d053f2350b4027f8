import { Button, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';

interface StateReasonDialogProps {
  label: string;
  /** "read-only", "off" */
  state: string;
  /** An empty reason goes on without one; nothing leaves the module as it is. */
  answer: (reason?: string) => void;
}

/** Asked before a module is closed for new work. */
export function StateReasonDialog({ label, state, answer }: StateReasonDialogProps) {
  const [reason, setReason] = useState('');
  return (
    <Dialog
      title={`Set ${label} to ${state}?`}
      size={480}
      onClose={() => answer()}
      onSubmit={() => answer(reason.trim())}
      foot={
        <>
          <Button variant="default" onClick={() => answer('')}>
            Skip reason
          </Button>
          <Button type="submit" color="red" disabled={!reason.trim()}>
            Set to {state}
          </Button>
        </>
      }
    >
      <Text size="sm" mb="md">
        It takes effect for all staff at once. Entries that devices without a connection have saved and not
        sent yet are refused then, and go back to their authors.
      </Text>
      <Textarea
        label={`Why is "${label}" being set to ${state}? (optional)`}
        data-autofocus
        autosize
        minRows={2}
        mb="md"
        value={reason}
        onChange={event => setReason(event.currentTarget.value)}
      />
    </Dialog>
  );
}
