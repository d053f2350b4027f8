import { Textarea } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';

interface AcceptReferralModalProps {
  isOpen: boolean;
  onClose: () => void;
  /** Whose referral it is: lists move while somebody decides. */
  patientName?: string;
  /** Accepts it; what it throws shows in the dialog, which stays open. */
  onAccept: (notes: string) => Promise<unknown>;
}

/** Confirms that this side takes a referred patient. */
export const AcceptReferralModal = ({ isOpen, ...props }: AcceptReferralModalProps) =>
  isOpen ? <OpenModal {...props} /> : null;

function OpenModal({ patientName, onClose, onAccept }: Omit<AcceptReferralModalProps, 'isOpen'>) {
  const draft = useDraft({
    first: { notes: 'Patient has been seen by the receiving doctor' },
    save: ({ notes }) => onAccept(notes),
    done: 'Referral accepted',
    failed: 'Failed to accept referral.',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Accept Referral"
      sub={patientName}
      size={480}
      draft={draft}
      submit="Accept"
      onClose={onClose}
    >
      <Textarea
        label="Notes"
        autosize
        minRows={3}
        maxRows={8}
        mb="md"
        data-autofocus
        {...draft.field('notes')}
      />
    </FormDialog>
  );
}
