/*
 * Checks what a shift's times, its attendance and a given moment allow: clocking in or out, which
 * shift comes first, and how it is worded. The moment is always an argument, so no clock has to be
 * faked. Most cases build their times in the computer's own zone; the last two use UTC instants
 * and a facility's zone instead.
 */
import { expect, test } from 'vitest';
import {
  byWeek,
  factsOf,
  formatHours,
  formatMinutes,
  isOfToday,
  nextShift,
  nextShiftHeading,
  nextShiftTiming,
  opensText,
  shiftTimes,
  upcomingShifts,
} from './shiftRules';

const at = (day: string, time: string) => new Date(`${day}T${time}:00`);
/**
 * An end not later than the start falls on the next day, so 22:00 to 06:00 gains 24 hours and
 * lasts eight.
 */
const shift = (day: string, from: string, to: string, attendance = {}) => ({
  shiftDate: day,
  shiftStart: at(day, from).toISOString(),
  shiftEnd: new Date(at(day, to).getTime() + (to <= from ? 24 * 3_600_000 : 0)).toISOString(),
  attendance,
});
const morning = shift('2026-03-10', '06:00', '14:00');
const clockIn = at('2026-03-10', '06:05').toISOString();

// Clocking in is open from 04:00 to 14:00, both ends included. Calling off needs an end still to
// come, so at 14:00 exactly the first is allowed and the second is not.
test.each([
  ['two hours and a minute before', '03:59', { canClockIn: false, isAhead: true, canCallOff: true }],
  ['an hour and 59 minutes before', '04:01', { canClockIn: true, isAhead: true, canCallOff: true }],
  ['under way', '09:00', { canClockIn: true, isAhead: false, canCallOff: true }],
  ['at its very end', '14:00', { canClockIn: true, isAhead: false, canCallOff: false }],
  ['after it', '14:01', { canClockIn: false, isAhead: false, canCallOff: false }],
])('%s a shift that nobody has clocked into', (_, time, facts) => {
  expect(factsOf(morning, at('2026-03-10', time))).toMatchObject(facts);
});

test('whoever stays longer can still clock out, and her shift is the one that counts', () => {
  const worked = shift('2026-03-10', '06:00', '14:00', { clockInAt: clockIn });
  const next = shift('2026-03-11', '06:00', '14:00');
  const now = at('2026-03-10', '16:00');
  expect(factsOf(worked, now)).toMatchObject({ canClockOut: true, canCallOff: false, isOver: false });
  // The worked shift has ended and tomorrow's clock opens only at 04:00, so the choice falls
  // through to whichever shift is still clocked in.
  expect(nextShift([next, worked], now)).toBe(worked);
  expect(nextShiftTiming(worked, now)).toBe('Shift ended');
});

test('a shift that nobody clocked out of does not hide the one that begins', () => {
  const left = shift('2026-03-10', '06:00', '14:00', { clockInAt: clockIn });
  const today = shift('2026-03-11', '06:00', '14:00');
  // Today's clock has been open since 04:00, and a shift that can be clocked into goes before an
  // ended one still clocked in.
  expect(nextShift([left, today], at('2026-03-11', '05:50'))).toBe(today);
});

test('a night belongs to the day on which it begins, and is on now at two in the morning', () => {
  const night = shift('2026-03-10', '22:00', '06:00');
  const coming = shift('2026-03-11', '22:00', '06:00');
  const now = at('2026-03-11', '02:00');
  // The later shift is passed first, so the result also rests on sorting by start.
  expect(nextShift([coming, night], now)).toBe(night);
  expect(nextShiftHeading(night, now)).toBe('On now');
  expect(upcomingShifts([coming, night], at('2026-03-11', '08:00'))).toEqual([coming]);
});

test('somebody recorded as absent is not offered the clock', () => {
  const missed = { ...morning, attendance: { status: 'no_show' } };
  // 09:00 lies within the shift, so the status alone closes the clock.
  expect(factsOf(missed, at('2026-03-10', '09:00')).canClockIn).toBe(false);
});

test('the card counts down only two days ahead, and says when clocking in opens', () => {
  const now = at('2026-03-09', '20:00');
  expect(nextShiftHeading(morning, now)).toBe('Next shift · Tomorrow');
  expect(nextShiftTiming(morning, now)).toBe('Starts in 10 h');
  // This is 58 hours before the start, beyond the 48 that are counted down, so the text stays
  // empty.
  expect(nextShiftTiming(morning, at('2026-03-07', '20:00'))).toBe('');
  expect(opensText(factsOf(morning, now).opensAt!, now)).toBe('Clock in opens tomorrow at 04:00');
});

test('weeks begin on Monday; the last Sunday is still this week', () => {
  const days = ['2026-03-15', '2026-03-16', '2026-03-22', '2026-03-30'].map(day =>
    shift(day, '06:00', '14:00'),
  );
  // 12 March is a Thursday in the week of Monday the 9th, so Sunday the 15th still belongs to it.
  // Only neighbouring shifts are grouped, so the days must come in order.
  expect(byWeek(days, at('2026-03-12', '12:00')).map(({ label, sum }) => [label, sum])).toEqual([
    ['This week', '1 shift · 8 h'],
    ['Next week', '2 shifts · 16 h'],
    ['Week of 30 Mar', '1 shift · 8 h'],
  ]);
});

test('spans read as people say them', () => {
  expect([90, 120, 45].map(formatMinutes)).toEqual(['1 h 30 min', '2 h', '45 min']);
  // 0.001 h rounds to 0 minutes and is raised to 1; an unknown length gives a dash.
  expect([0.25, 0.001, 8, 7.5, undefined].map(formatHours)).toEqual(['15 min', '1 min', '8 h', '7.5 h', '—']);
});

test('a shift has the times of its facility, whatever zone a computer is set to', () => {
  const night = {
    shiftDate: '2026-03-10',
    shiftStart: '2026-03-10T12:00:00Z',
    shiftEnd: '2026-03-10T20:00:00Z',
  };
  // Port Moresby is ten hours ahead of UTC, so 12:00Z reads 22:00 there.
  expect(shiftTimes({ ...night, shiftDefinition: { timezone: 'Pacific/Port_Moresby' } })).toBe('22:00–06:00');
});

test('at midnight a shift is of today by the clock of its facility, whatever day a computer has', () => {
  const morning = {
    shiftDate: '2026-03-11',
    shiftStart: '2026-03-10T20:00:00Z',
    shiftEnd: '2026-03-11T04:00:00Z',
    shiftDefinition: { timezone: 'Pacific/Port_Moresby' },
  };
  // There it is already 00:03 on the 11th; 13:57Z below is 23:57 on the 10th.
  const now = new Date('2026-03-10T14:03:00Z');
  expect(nextShiftHeading(morning, now)).toBe('Next shift · Today');
  expect(opensText(factsOf(morning, now).opensAt!, now, morning)).toBe('Clock in opens today at 04:00');
  expect(isOfToday(morning, now)).toBe(true);
  expect(isOfToday(morning, new Date('2026-03-10T13:57:00Z'))).toBe(false);
});
