import { Button, Textarea } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { useBannerAction } from '#ui/data/banners';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { whenEntered } from '../levels/whenEntered';
import type { DecisionProps } from './DecisionList';

interface DecisionFormProps extends Omit<DecisionProps<unknown>, 'request'> {
  /** What follows from the decision, and for whom. */
  about: ReactNode;
  /** Something besides the note has been entered. */
  isTyped: boolean;
  /** Answers the sentence for what was done. */
  decide: (note: string) => Promise<string>;
  /** What an approval asks besides. */
  children?: ReactNode;
}

/** The form under a request that is approved or rejected, with a note to the facility. */
export function DecisionForm(props: DecisionFormProps) {
  const { decision, about, isTyped, decide, onClose, onDone, setError, setNotice, children } = props;
  const [note, setNote] = useState('');
  const guard = useUnsaved(note !== '' || isTyped);
  const isApproval = decision === 'approve';
  const send = useBannerAction({ setError, setNotice }, () => decide(note.trim()), {
    onDone: () => {
      guard.saved();
      onDone();
    },
  });
  return (
    <div className="la-stack">
      <p>{about}</p>
      {children}
      <Textarea
        aria-label="Note to the facility"
        placeholder="Note to the facility (optional)"
        autosize
        minRows={2}
        value={note}
        onChange={event => setNote(event.currentTarget.value)}
      />
      <div className="la-buttons">
        <Button color={isApproval ? undefined : 'red'} loading={send.busy} onClick={whenEntered(send.run)}>
          {isApproval ? 'Approve' : 'Reject'}
        </Button>
        <Button variant="default" disabled={send.busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
