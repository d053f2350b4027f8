import { serverNow } from '#core/http/serverTime';
import type { Column } from '#ui/table/tableRules';
import type { AttendanceRow } from '../../services/rosterRecords';
import { isLate, workedShare } from '../../shared/my-shifts/historyRules';
import {
  dateLabel,
  formatMinutes,
  shiftClock,
  shiftPlace,
  shiftTimes,
} from '../../shared/my-shifts/shiftRules';
import {
  ATTENDANCE_STATES,
  attendanceActionFor,
  LEAVE_REASONS,
  WORKED_STATES,
} from '../../vocabularyOfRosters';

/** Below so many minutes a list says nothing of an early end. */
const EARLY = 15;
const HOUR = 3_600_000;

const instant = (value: string) => Date.parse(value);

/** People of one shift, under one heading. */
export interface ShiftGroup {
  key: string;
  first: AttendanceRow;
  rows: AttendanceRow[];
}

/** Rows by shift: the earliest first, and of one shift whoever needs looking at. */
export function groupByShift(rows: readonly AttendanceRow[]): ShiftGroup[] {
  const groups = new Map<string, AttendanceRow[]>();
  for (const row of rows) {
    const key = [row.shiftStart || row.shiftDate, row.shiftEnd, row.shiftLabel].join(' ');
    groups.set(key, [...(groups.get(key) ?? []), row]);
  }
  return [...groups]
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([key, own]) => ({
      key,
      first: own[0]!,
      rows: own.toSorted((a, b) => urgencyOf(a) - urgencyOf(b) || a.staffName.localeCompare(b.staffName)),
    }));
}

/** Of today, what goes on or comes stands above what is over. */
export const presentFirst = (groups: readonly ShiftGroup[], now: Date): ShiftGroup[] => {
  const isOver = ({ first }: ShiftGroup) => instant(first.shiftEnd) < now.getTime();
  return [...groups.filter(group => !isOver(group)), ...groups.filter(isOver)];
};

/** So many groups as hold a number of rows: a large hospital has thousands of turns in a week. */
export function firstGroups(groups: readonly ShiftGroup[], most: number): ShiftGroup[] {
  let count = 0;
  return groups.filter(({ rows }) => {
    const fits = count < most;
    count += rows.length;
    return fits;
  });
}

/** Who should be here and is not, then shifts without anybody, then all the others. */
const ORDER = [
  ['late', 'no_show', 'no_record', 'not_clocked_out'],
  ['unfilled', 'freed', 'called_off'],
];
const urgencyOf = ({ state, coveredBy }: AttendanceRow): number => {
  const place = coveredBy ? -1 : ORDER.findIndex(states => states.includes(state));
  return place < 0 ? ORDER.length : place;
};

export interface GroupCount {
  text: string;
  /** In per cent; missing before the start, and where nobody is rostered. */
  share?: number;
}

/** How many of those rostered are there, or were. */
export function countGroup({ first, rows }: Pick<ShiftGroup, 'first' | 'rows'>, now: Date): GroupCount {
  const counted = rows.filter(row => !row.coveredBy);
  const rostered = counted.filter(row => row.state !== 'unfilled').length;
  const onShift = counted.filter(row => row.state === 'on_shift').length;
  const worked = counted.filter(row => WORKED_STATES.includes(row.state)).length;
  if (now.getTime() < instant(first.shiftStart)) return { text: `${rostered} rostered` };
  const isOver = now.getTime() > instant(first.shiftEnd);
  const there = isOver ? worked : onShift;
  return {
    text: `${there} of ${rostered} ${isOver ? 'worked' : 'on shift'}`,
    share: rostered > 0 ? Math.round((there / rostered) * 100) : undefined,
  };
}

/** "Tue 10 Mar · 22:00–06:00 · from the day before" */
export const groupTimes = ({ first }: Pick<ShiftGroup, 'first'>, isWeek: boolean): string =>
  [
    (isWeek || first.carriedOver) && dateLabel(first.shiftDate),
    shiftTimes(first),
    first.carriedOver && 'from the day before',
  ]
    .filter(Boolean)
    .join(' · ');

/** What stands under somebody's times. */
export const timeWarnings = (row: AttendanceRow): string =>
  [
    row.clockInAt && isLate(row) && `${formatMinutes(row.lateMinutes ?? 0)} late`,
    row.clockOutAt &&
      (row.earlyDepartureMinutes ?? 0) >= EARLY &&
      `left ${formatMinutes(row.earlyDepartureMinutes ?? 0)} early`,
  ]
    .filter(Boolean)
    .join(' · ');

/** Hours at work; of somebody who still is, until now. */
export function hoursWorked(row: AttendanceRow, now: Date): number | undefined {
  if (row.workedHours !== undefined) return row.workedHours;
  if (!row.clockInAt || row.clockOutAt) return undefined;
  return Math.max(0, (now.getTime() - instant(row.clockInAt)) / HOUR);
}

export const isAtWork = ({ clockInAt, clockOutAt }: AttendanceRow): boolean =>
  clockInAt !== '' && clockOutAt === '';

export const shareWorked = (row: AttendanceRow, now: Date): number =>
  workedShare(hoursWorked(row, now), row.plannedHours);

/** What there is to say beside a state. */
export function statusDetail({
  state,
  minutesLate,
  absenceType,
  coveredBy,
  covering,
}: AttendanceRow): string {
  if (covering) return `Covering for ${covering}`;
  const own =
    state === 'late' && minutesLate !== undefined
      ? `${formatMinutes(minutesLate)} since start`
      : state === 'called_off' && absenceType
        ? LEAVE_REASONS.label(absenceType)
        : '';
  return [own, coveredBy && `Covered by ${coveredBy}`].filter(Boolean).join(' · ');
}

/** What a manager can do about a row; nothing about somebody whom another one covers. */
export const actionFor = (row: AttendanceRow): ReturnType<typeof attendanceActionFor> =>
  row.coveredBy
    ? { main: 'none', label: '', excuse: false, correct: false }
    : attendanceActionFor(row, Date.parse(row.shiftEnd) < serverNow().getTime());

/** The rows as a file, one line for each person. */
export const ATTENDANCE_COLUMNS: Pick<Column<AttendanceRow>, 'title' | 'value'>[] = [
  { title: 'Date', value: row => row.shiftDate },
  { title: 'Shift', value: row => row.shiftLabel },
  { title: 'Start', value: row => shiftClock(row, row.shiftStart) },
  { title: 'End', value: row => shiftClock(row, row.shiftEnd) },
  { title: 'Unit', value: row => shiftPlace(row) },
  { title: 'Role', value: row => row.roleRequired },
  { title: 'Staff', value: row => row.staffName },
  { title: 'Status', value: row => ATTENDANCE_STATES.label(row.state) },
  { title: 'Clocked in', value: row => shiftClock(row, row.clockInAt) },
  { title: 'Clocked out', value: row => shiftClock(row, row.clockOutAt) },
  { title: 'Minutes late', value: row => row.lateMinutes || undefined },
  { title: 'Minutes early', value: row => row.earlyDepartureMinutes || undefined },
  { title: 'Worked hours', value: row => row.workedHours },
  { title: 'Rostered hours', value: row => row.plannedHours },
  {
    title: 'Notes',
    value: ({ coveredBy, covering, notes }) =>
      [coveredBy && `Covered by ${coveredBy}`, covering && `Covering for ${covering}`, notes]
        .filter(Boolean)
        .join('; '),
  },
];

export const attendanceFileName = (from: string, to: string): string =>
  `shifts-${from}${to === from ? '' : `-to-${to}`}.csv`;

/**
 * Who has the shift of a row by now, if it is somebody else: servers write times down for whoever has it, and they would
 * stand under a name that nobody meant.
 */
export function takenOverBy(
  rows: readonly AttendanceRow[],
  { slotId, staffId }: AttendanceRow,
): AttendanceRow | undefined {
  const all = rows.filter(row => row.slotId === slotId && row.staffId !== '');
  const isListed = all.some(row => row.staffId === staffId);
  return all.find(row => row.staffId !== staffId && (row.covering !== '' || !isListed));
}

export type TimesKind = 'clockIn' | 'clockOut' | 'times' | 'excuse';

export interface TimesForm {
  clockInAt: string;
  clockOutAt: string;
  reason: string;
}

/** Which of the two times are asked for. */
export const askedTimes = (kind: TimesKind, row: AttendanceRow): { clockIn: boolean; clockOut: boolean } => ({
  clockIn: kind !== 'excuse' && !(kind === 'clockOut' && row.clockInAt),
  clockOut: kind === 'clockOut' || kind === 'times',
});

/** The times that a form begins with, as its fields take them. */
export function firstTimes(
  kind: TimesKind,
  row: AttendanceRow,
  now: Date,
  write: (at: string | Date) => string,
): TimesForm {
  const asksEnd = askedTimes(kind, row).clockOut;
  const ended = asksEnd && now.getTime() > instant(row.shiftEnd) ? row.shiftEnd : '';
  return {
    clockInAt: write(row.clockInAt || (kind === 'clockIn' ? now : row.shiftStart)),
    clockOutAt: write(row.clockOutAt || ended),
    reason: '',
  };
}

/** What keeps times from being recorded, by field. */
export function checkTimes(
  form: TimesForm,
  kind: TimesKind,
  row: AttendanceRow,
  now: Date,
): Partial<Record<keyof TimesForm, string>> {
  const wrong: Partial<Record<keyof TimesForm, string>> = {};
  const asked = askedTimes(kind, row);
  const [from, to] = [instant(form.clockInAt), instant(form.clockOutAt)];
  if (asked.clockIn && Number.isNaN(from)) wrong.clockInAt = 'Give the time at which they clocked in.';
  if (from > now.getTime()) wrong.clockInAt = 'This lies in the future.';
  if (kind === 'clockOut' && Number.isNaN(to)) wrong.clockOutAt = 'Give the time at which they left.';
  if (to <= from) wrong.clockOutAt = 'They left after they came.';
  if (to > now.getTime()) wrong.clockOutAt = 'This lies in the future.';
  if (form.reason.trim().length < 3) wrong.reason = 'Give a reason.';
  return wrong;
}

/** The request; a time that is not asked for stays as it is. */
export function timesRequest(
  { clockInAt, clockOutAt, reason }: TimesForm,
  kind: TimesKind,
  row: AttendanceRow,
) {
  const asked = askedTimes(kind, row);
  return {
    reason: reason.trim(),
    ...(asked.clockIn && { clockInAt: new Date(clockInAt).toISOString() }),
    ...(asked.clockOut && clockOutAt && { clockOutAt: new Date(clockOutAt).toISOString() }),
    // One that was entered by mistake is taken back.
    ...(asked.clockOut && !clockOutAt && row.clockOutAt && { clockOutAt: null }),
  };
}
