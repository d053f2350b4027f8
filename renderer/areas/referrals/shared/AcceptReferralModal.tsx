import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';

interface AcceptReferralModalProps {
  isOpen: boolean;
  onClose: () => void;
  /** Accepts it; what it throws shows in the dialog, which stays open. */
  onAccept: (notes: string) => Promise<unknown>;
}

/** Confirms that this side takes a referred patient. */
export const AcceptReferralModal = ({ isOpen, ...props }: AcceptReferralModalProps) =>
  isOpen ? <OpenModal {...props} /> : null;

function OpenModal({ onClose, onAccept }: Omit<AcceptReferralModalProps, 'isOpen'>) {
  const [notes, setNotes] = useState('Patient has been seen by the receiving doctor');
  const accept = useAction(onAccept, { onDone: onClose, failed: 'Failed to accept referral.' });
  return (
    <Dialog
      title="Accept Referral"
      size={480}
      onClose={onClose}
      onSubmit={() => accept.run(notes)}
      busy={accept.busy}
      foot={
        <Button type="submit" disabled={accept.busy}>
          {accept.busy ? 'Accepting...' : 'Accept'}
        </Button>
      }
    >
      <ActionError of={accept} />
      <Textarea
        label="Notes"
        autosize
        minRows={3}
        maxRows={8}
        mb="md"
        data-autofocus
        value={notes}
        onChange={event => setNotes(event.currentTarget.value)}
      />
    </Dialog>
  );
}
