/*
 * Checks the attendance rules without drawing anything: counting and ordering shifts, warnings,
 * offered actions, the times form and the exported file. Rows come from one builder with a fixed
 * morning shift, and most checks pass in the time, so the expected values can be worked out from
 * that shift.
 */
import { expect, test } from 'vitest';
import { toCsv } from '#ui/files/csv';
import { attendanceRowOf } from '../../services/rosterRecords';
import { mayCorrectTimes } from '../../vocabularyOfRosters';
import {
  ATTENDANCE_COLUMNS,
  actionFor,
  attendanceFileName,
  checkTimes,
  countGroup,
  firstGroups,
  firstTimes,
  groupByShift,
  statusDetail,
  takenOverBy,
  timesRequest,
  timeWarnings,
} from './attendanceRules';

/**
 * A shift from 06:00 to 14:00 UTC with somebody on it; the given fields replace these. It goes
 * through attendanceRowOf, so the rules see rows as the service code shapes them.
 */
const row = (fields: object = {}) =>
  attendanceRowOf({
    slotId: 's1',
    shiftDate: '2026-03-10',
    shiftStart: '2026-03-10T06:00:00.000Z',
    shiftEnd: '2026-03-10T14:00:00.000Z',
    shiftLabel: 'Morning',
    staffName: 'Ruth Morea',
    state: 'on_shift',
    ...fields,
  });
/**
 * A time in UTC on the day of the builder's shift, whatever the zone of the computer.
 */
const at = (time: string) => new Date(`2026-03-10T${time}:00Z`);
/**
 * Takes the place of the dialog's local text. It keeps full ISO moments, so results do not depend
 * on the computer's zone, and leaves an empty time empty.
 */
const asIs = (moment: string | Date) => (moment ? new Date(moment).toISOString() : '');

test('a shift counts who is there, never whoever was replaced', () => {
  // The unfilled row and the covered one do not count, which leaves two rostered. Of these the
  // late one is not there, hence 1 of 2 and a share of 50.
  const rows = [row(), row({ state: 'late' }), row({ state: 'unfilled' }), row({ coveredBy: 'Ana Leka' })];
  const group = { first: rows[0]!, rows };
  // Before 06:00 there is no share at all; from the start it is "on shift", and after 14:00 the
  // same count reads "worked".
  expect(countGroup(group, at('05:00'))).toEqual({ text: '2 rostered' });
  expect(countGroup(group, at('09:00'))).toEqual({ text: '1 of 2 on shift', share: 50 });
  expect(countGroup(group, at('15:00'))).toEqual({ text: '1 of 2 worked', share: 50 });
});

test('shifts stand in their order, and whoever is missing comes first', () => {
  // The afternoon is given first but starts at 14:00, so it comes second. Within the morning Zoe
  // is late and moves ahead of Ana, against both the alphabet and the order given.
  const groups = groupByShift([
    row({ shiftStart: '2026-03-10T14:00:00.000Z', shiftLabel: 'Afternoon' }),
    row({ staffName: 'Ana Leka' }),
    row({ staffName: 'Zoe Kui', state: 'late' }),
  ]);
  expect(groups.map(({ rows }) => rows.map(each => each.staffName))).toEqual([
    ['Zoe Kui', 'Ana Leka'],
    ['Ruth Morea'],
  ]);
});

test('a large week begins with as many shifts as fill the screen', () => {
  // Three shifts of four rows each. With a limit of 5 the first shift gives 4, which is too few,
  // and the second brings it to 8, so two whole shifts are drawn.
  const rows = ['06', '14', '22'].flatMap(hour =>
    Array.from({ length: 4 }, () => row({ shiftStart: `2026-03-10T${hour}:00:00.000Z` })),
  );
  expect(firstGroups(groupByShift(rows), 5)).toHaveLength(2);
});

test('small differences stay out of the list', () => {
  // The warnings go by the minutes given, not by these clock times. 4 late and 14 early stay
  // silent; 5 late and 75 early are both told.
  const worked = { clockInAt: at('06:00').toISOString(), clockOutAt: at('13:00').toISOString() };
  expect(timeWarnings(row({ ...worked, lateMinutes: 4, earlyDepartureMinutes: 14 }))).toBe('');
  expect(timeWarnings(row({ ...worked, lateMinutes: 5, earlyDepartureMinutes: 75 }))).toBe(
    '5 min late · left 1 h 15 min early',
  );
  expect(statusDetail(row({ state: 'late', minutesLate: 75 }))).toBe('1 h 15 min since start');
  // Covering for somebody is told in place of the 30 minutes late.
  expect(statusDetail(row({ covering: 'Ana Leka', lateMinutes: 30 }))).toBe('Covering for Ana Leka');
});

test('whoever was replaced is left alone; an open clock-in can be set right', () => {
  // A missed shift could be excused or corrected, but not once somebody has covered it.
  const replaced = row({ state: 'no_show', coveredBy: 'Ana Leka' });
  expect([actionFor(replaced).main, actionFor(replaced).excuse, mayCorrectTimes(replaced)]).toEqual([
    'none',
    false,
    false,
  ]);
  expect(mayCorrectTimes(row({ state: 'clock_in_open' }))).toBe(true);
  expect(mayCorrectTimes(row({ state: 'excused' }))).toBe(false);
});

test('cover is looked for until a shift is over; then somebody can say who stepped in', () => {
  // actionFor is given no time, so the shift to come ends an hour after the moment of the run,
  // while the gap keeps its end on 10 March 2026.
  const gap = row({ state: 'unfilled' });
  const toCome = row({ state: 'unfilled', shiftEnd: new Date(Date.now() + 3_600_000).toISOString() });
  expect([gap, toCome].map(each => actionFor(each).label)).toEqual(['Enter who worked it', 'Find cover']);
});

test('times: an emptied clock-in is asked for, and only what was asked is sent', () => {
  // There is no clock-in yet, so the form starts with the present time, 07:00. The request carries
  // no clock-out, as that was not asked.
  const late = row({ state: 'late' });
  const form = { ...firstTimes('clockIn', late, at('07:00'), asIs), reason: 'Forgot to clock in' };
  expect(timesRequest(form, 'clockIn', late)).toEqual({
    reason: 'Forgot to clock in',
    clockInAt: '2026-03-10T07:00:00.000Z',
  });
  expect(checkTimes({ ...form, clockInAt: '' }, 'clockIn', late, at('07:00'))).toHaveProperty('clockInAt');
  // One letter between blanks is not enough for a reason.
  expect(checkTimes({ ...form, reason: ' a ' }, 'clockIn', late, at('07:00'))).toHaveProperty('reason');

  // The suggested clock-out is the end of the shift, 14:00, although it is already 16:00.
  const open = row({ state: 'not_clocked_out', clockInAt: '2026-03-10T06:02:00.000Z' });
  const end = { ...firstTimes('clockOut', open, at('16:00'), asIs), reason: 'Forgot' };
  expect(timesRequest(end, 'clockOut', open)).toEqual({
    reason: 'Forgot',
    clockOutAt: '2026-03-10T14:00:00.000Z',
  });
  // An emptied clock-out is sent as null, which differs from leaving it out: it says that the
  // person is still there.
  const left = row({ ...open, state: 'left_early', clockOutAt: '2026-03-10T09:00:00.000Z' });
  const stays = { ...firstTimes('times', left, at('10:00'), asIs), clockOutAt: '', reason: 'Still there' };
  expect(timesRequest(stays, 'times', left)).toHaveProperty('clockOutAt', null);
});

test('times are not written down for whoever has taken the shift over meanwhile', () => {
  // Both rows have the same slotId and differ in staffId, as when one person covers another's
  // slot.
  const missed = row({ staffId: 'ruth', state: 'no_show' });
  const taken = row({ staffId: 'ana', staffName: 'Ana Leka', covering: 'Ruth Morea' });
  expect(takenOverBy([missed], missed)).toBeUndefined();
  expect(takenOverBy([{ ...missed, coveredBy: 'Ana Leka' }, taken], missed)).toBe(taken);
  // Whoever took the shift over is not stopped from having their own times recorded.
  expect(takenOverBy([{ ...missed, coveredBy: 'Ana Leka' }, taken], taken)).toBeUndefined();
  // Another person in the slot is enough, even with no word of covering and the first row gone.
  // The next check shows that a different slot does not count.
  expect(takenOverBy([{ ...taken, covering: '' }], missed)?.staffName).toBe('Ana Leka');
  expect(takenOverBy([{ ...taken, slotId: 's2' }], missed)).toBeUndefined();
});

test('the file names its days and runs no formula', () => {
  // A single day is named once, a range by both its ends.
  expect(attendanceFileName('2026-03-10', '2026-03-10')).toBe('shifts-2026-03-10.csv');
  expect(attendanceFileName('2026-03-09', '2026-03-15')).toBe('shifts-2026-03-09-to-2026-03-15.csv');
  // Spreadsheets take a cell that begins with an equals sign for a formula. The apostrophe put
  // before it makes it text, and the quotes inside are doubled as CSV requires.
  const file = toCsv([row({ notes: '=HYPERLINK("x")', lateMinutes: 0, workedHours: 0 })], ATTENDANCE_COLUMNS);
  expect(file).toContain(`"'=HYPERLINK(""x"")"`);
  expect(file).toMatch(/On shift,,,,,0,,/);
  // Port Moresby is ten hours ahead of UTC, so 06:00 to 14:00 is written as 16:00 to 00:00.
  const there = row({ shiftDefinition: { timezone: 'Pacific/Port_Moresby' } });
  expect(toCsv([there], ATTENDANCE_COLUMNS), 'by the clock of the hospital').toContain('16:00,00:00');
});
