import { Checkbox, Textarea } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { joinedWith } from './joinedText';

const SEEN = 'Patient has been seen by the receiving doctor';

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
    // Accepting says nothing of a visit: whoever has seen the patient says so.
    first: { isSeen: false, notes: '' },
    save: ({ isSeen, notes }) => onAccept(joinedWith('\n', isSeen && SEEN, notes)),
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
      <Checkbox label={SEEN} mb="md" {...draft.tick('isSeen')} />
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
