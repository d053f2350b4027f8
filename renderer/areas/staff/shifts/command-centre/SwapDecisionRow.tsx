/*
 * Shows one agreed swap with the result of its roster check and takes the decision on it. The
 * violations are weighed first: a blocking one disables approval, and a hard one asks for a second
 * press and a written reason. Rejecting needs neither. Both answers go through the same action,
 * which sends the note if there is one and is given the page's reload.
 */
import { Box, Button, Group, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import type { useSteadyButtons } from '#ui/data/useJustChanged';
import { useUnsaved } from '#ui/dialogs/unsaved';
import type { SwapCheck } from '../../roster/useSwapChecks';
import { rosterService, type ShiftSwap } from '../../services/rosterService';
import { withReasons } from '../../shared/my-shifts/rosterRefusals';
import { dateLabel, dayOf, shiftName } from '../../shared/my-shifts/shiftRules';
import { violationLine, weigh } from './commandCentreRules';

interface SwapDecisionRowProps {
  swap: ShiftSwap;
  /**
   * The check is run by the parent; this row merely follows its loading, data and error.
   */
  check: SwapCheck;
  steady: ReturnType<typeof useSteadyButtons>;
  nameOf: (staffId: string) => string;
  reload: () => Promise<void>;
}

/** Two nurses have agreed: may the shift change hands? */
export function SwapDecisionRow({ swap, check, steady, nameOf, reload }: SwapDecisionRowProps) {
  const [note, setNote] = useState('');
  // Set by the first press on "Approve" when a hard rule is broken. It brings up the changed
  // button text and makes the next press count.
  const [isArmed, arm] = useState(false);
  const [missing, setMissing] = useState('');
  // Whatever such a check says has its room beforehand: the next swaps stay where they are.
  const [isLate] = useState(check.loading);
  useUnsaved(note.trim() !== '');
  // No data, whether the check is still running or has failed, gives an empty list here; the row
  // words those two cases separately.
  const violations = check.data?.violations ?? [];
  const { isBlocked, needsReason } = weigh(violations);
  // Rejections and unproblematic approvals go out without the override flag; it is added when
  // approving against a hard rule.
  const decide = useAction(
    (approve: boolean) =>
      withReasons(() =>
        rosterService.decideSwap(swap._id, {
          approve,
          ...(note.trim() && { notes: note.trim() }),
          ...(approve && needsReason && { override: true }),
        }),
      ),
    { reload: { reload }, done: false },
  );
  // With a hard violation the first press arms, a press without a note shows the message, and a
  // press with a note sends. Without one, the first press sends at once.
  const approve = () => {
    if (needsReason && !isArmed) return arm(true);
    // Spaces alone are no reason. The message disappears as soon as something is typed, because
    // the field shows it just while the note is blank.
    if (needsReason && !note.trim())
      return setMissing('Say why this is safe to approve — it is recorded against the swap.');
    void decide.run(true);
  };
  // The name on the swap wins, then the lookup by id, then a general word, so the sentence never
  // has a hole where a name belongs.
  const requester = swap.requesterName || nameOf(swap.requesterId) || 'A nurse';
  const counterpart = swap.counterpartyName || nameOf(swap.counterpartyId) || 'a colleague';
  // Swaps a leading role for the person's name, in any letter case: "Requester: too little rest"
  // becomes "Ana: too little rest" if she asked. The same word later in the message is left alone.
  const withNames = (message: string) =>
    message.replace(/^requester:/i, `${requester}:`).replace(/^counterparty:/i, `${counterpart}:`);
  const day = dateLabel(swap.shiftDate);
  const shift = swap.requesterSlot ? ` (${shiftName(swap.requesterSlot)})` : '';
  // True means approving, false rejecting, undefined neither. The buttons compare with === because
  // a plain falsy test would show "Rejecting…" on an idle row.
  const running = decide.running?.[0];
  return (
    <li className="cc-row">
      <Text size="sm">
        <b>{requester}</b> wants to swap {day ? `their ${day} shift${shift}` : 'a shift'}
        {swap.counterpartyId && (
          <>
            {' '}
            with <b>{counterpart}</b>
          </>
        )}
        {swap.counterpartySlot &&
          `, for their ${dateLabel(dayOf(swap.counterpartySlot))} shift (${shiftName(swap.counterpartySlot)})`}
        {swap.reason && ` — “${swap.reason}”`}
      </Text>
      <Box mih={isLate ? 36 : undefined}>
        {check.loading && (
          <Text size="sm" c="dimmed" role="status">
            Re-checking the roster…
          </Text>
        )}
        {check.error && !check.data ? (
          <Text size="sm" c="orange.9">
            The constraint check could not run ({apiErrorMessage(check.error)}). Approving without it means
            approving without knowing whether it breaks a rule.
          </Text>
        ) : null}
        {violations.map(violation => (
          <Text
            key={`${violation.code} ${violation.message}`}
            size="sm"
            c={violation.severity === 'warning' ? 'gray.7' : 'yellow.9'}
          >
            {violationLine({ ...violation, message: withNames(violation.message) })}
          </Text>
        ))}
        {check.data?.ok && violations.length === 0 && (
          <Text size="sm" c="dimmed">
            No conflicts.
          </Text>
        )}
      </Box>
      <ActionError of={decide} my="xs" />
      {(isArmed || isLate || violations.length > 0) && (
        <Textarea
          aria-label="Decision note"
          placeholder={
            needsReason && !isBlocked ? 'Why is this safe to approve? (required)' : 'Note (optional)'
          }
          autosize
          minRows={1}
          my="xs"
          value={note}
          error={!note.trim() && missing}
          onChange={event => setNote(event.currentTarget.value)}
        />
      )}
      <Group gap="xs" mt={4}>
        <Button
          size="xs"
          disabled={decide.busy || check.loading || isBlocked}
          title={isBlocked ? 'This swap cannot be approved — it can only be rejected.' : undefined}
          {...steady(approve)}
        >
          {running === true ? 'Approving…' : isArmed && needsReason ? 'Approve anyway' : 'Approve'}
        </Button>
        <Button size="xs" variant="default" disabled={decide.busy} {...steady(() => decide.run(false))}>
          {running === false ? 'Rejecting…' : 'Reject'}
        </Button>
      </Group>
    </li>
  );
}
