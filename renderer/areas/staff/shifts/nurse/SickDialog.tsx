/*
 * Lets a nurse call in sick and shows beforehand what that will do. The shifts that can be meant
 * are worked out from her upcoming ones; with several she ticks those she cannot work, with one or
 * none there is nothing to choose. The same list, the clock and her beds feed both the wording of
 * the question and the report that the draft saves. After saving, the caller hears whether the
 * report still waits on this device, and then the dialog closes.
 */
import { Anchor, Checkbox, Stack, Text } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { rosterService } from '../../services/rosterService';
import { useRosterClock } from '../../services/useRosterClock';
import { withReasons } from '../../shared/my-shifts/rosterRefusals';
import { describeShift, factsOf, isOfToday, shiftTimes } from '../../shared/my-shifts/shiftRules';
import type { MyShifts } from '../../shared/my-shifts/useMyShifts';
import { shiftsToCallOff, sickDay, sickQuestion, sickReport } from './sickRules';

interface SickDialogProps {
  mine: MyShifts;
  /** How many beds she covers now; undefined where nobody could say. */
  beds?: number;
  /** When she did so before, today: "07:37". */
  before?: string;
  /** `waits`: only this device knows of it. */
  onDone: (waits: boolean) => void;
  /** Where sick leave of several days is asked for. */
  onLeave: () => void;
  onClose: () => void;
}

const named = (shift: MyShifts['upcoming'][number]) => `${describeShift(shift)} ${shiftTimes(shift)}`;

/** A nurse is ill: which of her shifts somebody else has to work. */
export function SickDialog({ mine, beds, before, onDone, onLeave, onClose }: SickDialogProps) {
  const { now, upcoming } = mine;
  const shifts = shiftsToCallOff(upcoming, now);
  // The shift she could clock out of now. It changes the advice to handing over and clocking out,
  // and keeps her beds from moving the day of the report.
  const working = upcoming.find(shift => factsOf(shift, now).canClockOut);
  // Looked up when there is nothing to call off, because then she has to be told that her next
  // shift stays hers.
  const coming = shifts.length === 0 ? upcoming.find(shift => factsOf(shift, now).isAhead) : undefined;
  const hadShift = mine.roster.data?.some(shift => isOfToday(shift, now) && factsOf(shift, now).isOver);
  // Beds without a shift to clock out of count for the night they belong to: at 02:00 on 10 March
  // the day is then 9 March, otherwise 10 March.
  const day = sickDay(useRosterClock().now, Boolean(beds) && !working);
  const mustChoose = shifts.length > 1;
  // A single shift is chosen from the start, as no checkbox is shown for it. Of several none is
  // ticked, so the check stops her until she has picked at least one.
  const draft = useDraft({
    first: { chosen: mustChoose ? [] : shifts.map(({ _id }) => _id) },
    check: ({ chosen }) =>
      mustChoose && chosen.length === 0 ? { chosen: 'Choose the shifts that you cannot work.' } : {},
    // The full list goes along with the chosen shifts, since sickReport compares the two: an
    // unticked shift on the same day turns whole days into a report that names shift definitions.
    save: ({ chosen }) =>
      withReasons(() =>
        rosterService.reportOwnUnavailability(
          sickReport(
            shifts.filter(({ _id }) => chosen.includes(_id)),
            shifts,
            day,
          ),
        ),
      ),
    // Undefined means that nobody has been alerted so far, so she is told to call. A count of 0
    // still reads as recorded.
    done: ({ slotsVacated }) =>
      slotsVacated === undefined
        ? 'Sick report saved. Nobody has been told yet: call the charge nurse.'
        : 'Recorded. The charge nurse has been notified.',
    failed: reason => `Could not record it: ${reason || 'unexpected error'}`,
    reload: mine,
    // The caller learns of the outcome before the dialog is closed.
    onDone: (_, waits) => {
      onDone(waits);
      onClose();
    },
  });
  const { error, value, onChange } = draft.field('chosen');
  return (
    <FormDialog
      title="Report yourself unavailable today?"
      size={480}
      draft={draft}
      submit="Call in sick"
      danger
      onClose={onClose}
    >
      {before && (
        <Text size="sm" fw={600} mb="md">
          You called in sick at {before} already.
        </Text>
      )}
      {working && (
        <Text size="sm" mb="md">
          You are on shift now ({named(working)}). To go home, tell the charge nurse, hand over and clock out:
          this report is about shifts that you have not begun.
        </Text>
      )}
      <Text size="sm" mb="md">
        {sickQuestion(mine.roster.data && shifts.length, day, {
          isWorking: working !== undefined,
          hadShift,
          beds,
        })}
      </Text>
      {coming && (
        <Text size="sm" mb="md">
          Your next shift stays yours: <b>{named(coming)}</b>. If you can’t work it,{' '}
          <Anchor component="button" type="button" size="sm" onClick={onLeave}>
            ask for sick leave
          </Anchor>{' '}
          instead.
        </Text>
      )}
      {mustChoose ? (
        <Checkbox.Group
          label="Which shifts can’t you work?"
          mb="md"
          error={error}
          value={value}
          onChange={onChange}
        >
          <Stack gap="xs" mt={4}>
            {shifts.map(shift => (
              <Checkbox key={shift._id} value={shift._id} label={named(shift)} />
            ))}
          </Stack>
        </Checkbox.Group>
      ) : (
        shifts.map(shift => (
          <Text key={shift._id} fw={600} mb="md">
            {named(shift)}
          </Text>
        ))
      )}
    </FormDialog>
  );
}
