/*
 * Asks a manager for clock times or an excuse, always with a reason, and records the answer for
 * one attendance row. The kind of dialog decides the title, the fields, the usual reasons and
 * which service call is made. The draft holds the form: it starts from firstTimes, is checked by
 * checkTimes and is saved through record, which first makes sure that nobody else has the shift by
 * now.
 */
import { Chip, Group, Text, Textarea } from '@mantine/core';
import { serverNow } from '#core/http/serverTime';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { type AttendanceRow, rosterService } from '../../services/rosterService';
import { withReasons } from '../../shared/my-shifts/rosterRefusals';
import { dateLabel, shiftPlace, shiftTimes } from '../../shared/my-shifts/shiftRules';
import {
  askedTimes,
  checkTimes,
  firstTimes,
  type TimesKind,
  takenOverBy,
  timesRequest,
} from './attendanceRules';

export interface AskedTimes {
  kind: TimesKind;
  row: AttendanceRow;
}

interface AttendanceTimesDialogProps {
  dialog: AskedTimes;
  reload: () => Promise<void>;
  onClose: () => void;
}

/**
 * A chip writes its text into the reason field and replaces what was typed there. It shows as
 * checked only while the field holds exactly that text.
 */
const EXCUSES = ['Sick, told by telephone', 'Family emergency', 'No transport', 'Roster was wrong'];
const CORRECTIONS = ['Forgot to clock in', 'Forgot to clock out', 'No connection', 'Worked on another ward'];

/**
 * The form of day and time that the inputs work with: five past seven on 10 March 2026 becomes
 * "2026-03-10T07:05". toTimeString gives local time, and its first five characters are hours and
 * minutes. A moment that cannot be read becomes an empty field.
 */
const localText = (at: string | Date): string => {
  const date = parseMoment(at);
  return date ? `${toIsoDay(date)}T${date.toTimeString().slice(0, 5)}` : '';
};

const titleFor = (kind: TimesKind, row: AttendanceRow, name: string): string =>
  ({
    excuse: `Excuse ${name}'s missed shift`,
    clockIn: `Record ${name}'s clock-in`,
    clockOut: `Record ${name}'s clock-out`,
    times: `${row.clockInAt ? 'Correct' : 'Record'} ${name}'s times`,
  })[kind];

/**
 * The row in the dialog may be older than the roster, so the day's attendance is fetched again
 * before anything is written. An error thrown here comes ahead of both writing calls, which is why
 * it can say that nothing was recorded.
 */
async function record({ kind, row }: AskedTimes, form: Parameters<typeof timesRequest>[0], name: string) {
  // shiftDate may carry a time after the day; the first ten characters are the day, and it serves
  // as both ends of the range.
  const day = row.shiftDate.slice(0, 10);
  const other = takenOverBy(await rosterService.getAttendance({ from: day, to: day }), row);
  if (other)
    throw new Error(`${other.staffName || 'Somebody else'} has this shift now. Nothing was recorded.`);
  // An excuse sends no times and ends here.
  if (kind === 'excuse') {
    await rosterService.excuseAttendance(row.slotId, form.reason.trim(), row);
    return `${name}'s shift is marked as excused.`;
  }
  // The service reports whether the times also gave a freed shift back to the person, and the
  // message to the manager tells the two outcomes apart.
  const { restored } = await rosterService.recordAttendanceTimes(
    row.slotId,
    timesRequest(form, kind, row),
    row,
  );
  return restored
    ? `${name}'s shift is back on their roster and the times are recorded.`
    : `${name}'s times are recorded.`;
}

/** A manager says when somebody came and went, or why they did not. */
export function AttendanceTimesDialog({ dialog, reload, onClose }: AttendanceTimesDialogProps) {
  const { kind, row } = dialog;
  const name = row.staffName || 'this person';
  // Says which of the two time fields are drawn; an excuse and the other kinds share the reason
  // field.
  const asked = askedTimes(kind, row);
  const draft = useDraft({
    first: firstTimes(kind, row, serverNow(), localText),
    // The time is read again at each check, so a dialog that has stood open for ten minutes is
    // measured by the present server time and not by the time it was opened.
    check: form => checkTimes(form, kind, row, serverNow()),
    save: form => withReasons(() => record(dialog, form, name)),
    done: said => said,
    reload: { reload },
    onDone: onClose,
  });
  const reasons = kind === 'excuse' ? EXCUSES : CORRECTIONS;
  const { reason } = draft.values;
  return (
    <FormDialog
      title={titleFor(kind, row, name)}
      sub={[row.shiftLabel, dateLabel(row.shiftDate), shiftTimes(row), shiftPlace(row)]
        .filter(Boolean)
        .join(' · ')}
      size={520}
      draft={draft}
      submit={kind === 'excuse' ? 'Excuse shift' : 'Save times'}
      onClose={onClose}
    >
      {row.state === 'no_show' && kind !== 'excuse' && (
        <Text size="sm" mb="md">
          The shift was freed when nobody clocked in. Recording times gives it back to {name}, if nobody else
          has taken it, and withdraws the offers sent for it.
        </Text>
      )}
      <Group grow align="flex-start" mb="md">
        {asked.clockIn && <DateTimeInput label="Clocked in" required {...draft.field('clockInAt')} />}
        {asked.clockOut && (
          <DateTimeInput
            label="Clocked out"
            description={kind === 'times' ? 'Leave empty if still on shift' : undefined}
            inputWrapperOrder={['label', 'input', 'description', 'error']}
            {...draft.field('clockOutAt')}
          />
        )}
      </Group>
      <Group gap="xs" mb="xs" role="group" aria-label="Usual reasons">
        {reasons.map(usual => (
          <Chip
            key={usual}
            size="xs"
            checked={reason === usual}
            onChange={() => draft.change({ reason: usual })}
          >
            {usual}
          </Chip>
        ))}
      </Group>
      <Textarea
        label="Reason"
        required
        rows={2}
        maxLength={500}
        placeholder="Or write the reason"
        {...draft.field('reason')}
      />
      <Text size="xs" c="dimmed" my="xs">
        Saved in the audit log with the times it replaces. {row.staffName || 'The person'} is told.
      </Text>
    </FormDialog>
  );
}
