import { Button, Text, Textarea } from '@mantine/core';
import { useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Toast } from '#ui/feedback/Toast';
import { noteAnswer } from '../data/answering';
import { ModalFrame } from './ModalFrame';

interface DeleteConfirmModalProps {
  isOpen: boolean;
  /** What is deleted, e.g. "Shift". */
  itemType?: string;
  title?: string;
  question?: string;
  message?: string;
  confirmLabel?: string;
  showReason?: boolean;
  /** Shows the reason box and insists on it. */
  requireReason?: boolean;
  /** Gets the trimmed reason, or nothing without one. */
  onConfirm: (reason?: string) => unknown;
  onCancel?: () => void;
  /** Called where there is no `onCancel`. */
  onClose?: () => void;
}

/** Asks before something is deleted; the reason goes into the audit trail. */
export const DeleteConfirmModal = (props: DeleteConfirmModalProps) =>
  // Each time anew: the answer for the next row must not wait for the row before.
  props.isOpen && <Question {...props} />;

function Question(props: DeleteConfirmModalProps) {
  const [reason, setReason] = useState('');
  const underWay = useRef(false);
  const { itemType = 'item', requireReason = false, showReason = false } = props;
  const item = itemType.toLowerCase();
  const asksReason = showReason || requireReason;
  const given = reason.trim();
  const blocked = requireReason && !given;

  const confirm = async () => {
    // A second click while the deletion runs must not delete twice.
    if (blocked || underWay.current) return;
    setReason('');
    underWay.current = true;
    noteAnswer();
    try {
      await (asksReason && given ? props.onConfirm(given) : props.onConfirm());
    } catch (error) {
      // Callers report their failures; one that they missed must not pass in silence.
      Toast.error(apiErrorMessage(error));
    } finally {
      underWay.current = false;
    }
  };
  const cancel = () => (props.onCancel ?? props.onClose)?.();

  return (
    <ModalFrame title={props.title ?? `Delete ${itemType}`} onClose={cancel}>
      <Text fw={500}>{props.question ?? `Are you sure you want to delete this ${item}?`}</Text>
      <Text size="sm" c="dimmed" className="dialog-message" mt={4} mb="md">
        {props.message ?? 'This action cannot be undone.'}
      </Text>
      {asksReason && (
        <Textarea
          label={`Reason for deletion${requireReason ? ' *' : ''}`}
          placeholder={`Why is this ${item} being deleted?`}
          rows={3}
          mb="md"
          aria-required={requireReason}
          value={reason}
          description={blocked && 'A reason is required — this deletion is recorded in the audit trail.'}
          inputWrapperOrder={['label', 'input', 'description']}
          onChange={event => setReason(event.currentTarget.value)}
        />
      )}
      <div className="dialog-foot">
        <Button variant="default" onClick={cancel} data-autofocus={!asksReason || null}>
          Cancel
        </Button>
        <Button color="red" disabled={blocked} onClick={confirm}>
          {props.confirmLabel ?? 'Yes, Delete'}
        </Button>
      </div>
    </ModalFrame>
  );
}
