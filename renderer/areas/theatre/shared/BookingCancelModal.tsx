/*
 * Asks why an operation is called off and shapes the answer for the server. The mode decides the
 * wording, which input is required and the colour of the button. What was entered goes through
 * useAction to onConfirm, and the dialog closes once that succeeds. The dialog doesn't call
 * cancelBody itself: whoever handles onConfirm turns the choice into a body with it, and has to
 * pass the same mode as the dialog was given.
 */
import { Button, Select, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import type { BookingStatusChange } from '../services/operatingTheatresService';
import { BOOKING_CANCEL_REASONS, BOOKING_CANCEL_SOURCES } from '../vocabulary';

export type CancelMode = 'cancel' | 'abort' | 'postpone';

/** Why an operation does not take place, or stops; an abort has no coded reason. */
interface BookingCancelChoice {
  /**
   * Left out for an abort, and required by the dialog in the other two modes.
   */
  code?: string;
  source?: string;
  reason: string;
}

const WORDS = {
  cancel: {
    title: 'Cancel Booking',
    submit: 'Cancel',
    done: 'Booking cancelled.',
    notes: 'Additional notes',
  },
  abort: { title: 'Abort Surgery', submit: 'Abort', done: 'Surgery aborted.', notes: 'Clinical notes' },
  postpone: {
    title: 'Postpone Booking',
    submit: 'Postpone',
    done: 'Booking postponed.',
    notes: 'Additional notes',
  },
} as const;

/** What the server is told of each choice. */
export function cancelBody(
  mode: CancelMode,
  { code, source, reason }: BookingCancelChoice,
): BookingStatusChange {
  // An empty choice adds no key at all, so the body never carries a blank code or source.
  const about = {
    ...(code && { cancellationCode: code }),
    ...(source && { cancellationSource: source }),
  };
  // Only an abort sets an outcome. It shares `cancelledReason` with a cancellation, so the status
  // is what tells the two apart.
  if (mode === 'abort') return { status: 'aborted', cancelledReason: reason, outcome: 'abandoned', ...about };
  // A postponement has its own field for the reason but keeps the `cancellationCode` and
  // `cancellationSource` keys: code "x" with the reason "later" gives status 'postponed',
  // postponedReason "later" and cancellationCode "x".
  return mode === 'cancel'
    ? { status: 'cancelled', cancelledReason: reason, ...about }
    : { status: 'postponed', postponedReason: reason, ...about };
}

interface BookingCancelModalProps {
  mode?: CancelMode;
  /** Whom and what it is about. */
  about: string;
  /**
   * Sends it, and answers what else has to be said. The dialog waits, closes after success, and keeps all that was entered
   * after a failure.
   */
  onConfirm: (choice: BookingCancelChoice) => Promise<string>;
  /**
   * Runs after a success as well as on Go Back, so it doesn't mean that nothing was sent.
   */
  onClose: () => void;
}

/** The one dialog in which an operation is cancelled, postponed or stopped. */
export function BookingCancelModal({ mode = 'cancel', about, onConfirm, onClose }: BookingCancelModalProps) {
  // Null is how Select shows that nothing is chosen; `submit` turns it into undefined for the
  // caller.
  const [code, setCode] = useState<string | null>(null);
  const [source, setSource] = useState<string | null>(null);
  const [reason, setReason] = useState('');
  const words = WORDS[mode];
  const isAbort = mode === 'abort';
  const action = useAction(onConfirm, {
    // Adds the answer of onConfirm to the fixed sentence; an empty answer is filtered out and
    // leaves no trailing space.
    done: said => [words.done, said].filter(Boolean).join(' '),
    failed: isAbort ? 'Failed to abort booking.' : `Failed to ${mode} booking.`,
    onDone: onClose,
  });
  // An abort needs words, and blanks alone don't count; the other modes need a coded reason, and
  // their notes may stay empty.
  const isMissing = isAbort ? reason.trim() === '' : !code;
  // The same test disables the button, but it is repeated here so that an incomplete choice isn't
  // sent however the dialog comes to submit.
  const submit = () => {
    if (!isMissing) void action.run({ code: code ?? undefined, source: source ?? undefined, reason });
  };
  return (
    <Dialog
      title={words.title}
      sub={about}
      size={480}
      onClose={onClose}
      onSubmit={submit}
      unsaved={Boolean(code || source || reason)}
      busy={action.busy}
      foot={
        <>
          <Button variant="default" disabled={action.busy} onClick={onClose}>
            Go Back
          </Button>
          <Button
            type="submit"
            color={mode === 'postpone' ? 'yellow.8' : 'red'}
            disabled={isMissing}
            loading={action.busy}
          >
            {words.submit}
          </Button>
        </>
      }
    >
      <ActionError of={action} />
      {isAbort && (
        <Text size="sm" mb="md">
          The operation ends here. What was written down of it stays in its record.
        </Text>
      )}
      {!isAbort && (
        <Select
          label="Reason"
          placeholder="Select a reason…"
          required
          data={BOOKING_CANCEL_REASONS.options}
          value={code}
          onChange={setCode}
          mb="md"
        />
      )}
      <Select
        label="Initiated by"
        placeholder="Select…"
        data={BOOKING_CANCEL_SOURCES.options}
        value={source}
        onChange={setSource}
        clearable
        mb="md"
      />
      <Textarea
        label={words.notes}
        placeholder={isAbort ? 'Describe the clinical situation…' : 'Optional free-text detail…'}
        required={isAbort}
        rows={3}
        value={reason}
        onChange={event => setReason(event.currentTarget.value)}
        mb="md"
      />
    </Dialog>
  );
}
