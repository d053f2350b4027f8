/*
 * Checks the plain rules behind the appointment screens: date ranges, names, filters, queue order,
 * moves in the grid, rescheduling, waits and the texts of the details. Nothing is rendered and no
 * server is asked; `booked` makes the rows from raw fields by way of `appointmentOf`, and the
 * rules under test get them as arguments. Where a rule depends on the present moment, that moment
 * is passed in as well, mostly as a time on one fixed Thursday, so the outcome does not hang on
 * the day the tests run.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { type Appointment, appointmentOf } from '../services/appointment';
import { formatBedLabel, resolvePatientName, shownDoctor } from './appointmentNames';
import {
  formatRangeLabel,
  getAppointmentRange,
  monthCaption,
  rangeHeading,
  stepDay,
  weekStrip,
} from './appointmentRange';
import { computeQueueWaits, waitText } from './boards/boardRules';
import { appointmentDetails, dateAndTime } from './detail/appointmentDetails';
import {
  addPatch,
  fitsFilter,
  type ListFilter,
  missedAppointments,
  settlePatches,
  withoutRepeats,
  withPatches,
} from './listRules';
import { pageWithin } from './pagerRules';
import { queueDetail, queueEntries } from './queue/queueRules';
import { presentTimes, rescheduleRequest, shiftBlocks } from './reschedule/rescheduleRules';
import { condensedNames, gridColumns, planMove } from './schedule-grid/scheduleGridRules';
import { statisticsOf } from './statistics';

const DAY = '2026-03-05';
/** A moment of that Thursday, by the clock on the wall. */
const at = (time: string, day = DAY) => new Date(`${day}T${time}:00`);
/**
 * The same moment as UTC text, which is how the rows carry their times. A date and time without an
 * offset is read as local time, so '09:00' means nine o'clock wherever the tests run.
 */
const iso = (time: string, day?: string) => at(time, day).toISOString();
/**
 * `more` is spread last and so wins over the defaults, even with `undefined`: `{ providerId:
 * undefined }` takes the doctor's id away and leaves the name.
 */
const booked = (id: string, time: string, more: Fields = {}): Appointment =>
  appointmentOf({
    _id: id,
    status: 'scheduled',
    patientName: `Patient ${id}`,
    providerId: 'd1',
    doctorName: 'Dr. Kila',
    bookingType: 'timed',
    scheduledDate: iso(time),
    startTime: iso(time),
    durationMinutes: 30,
    ...more,
  });
const idsOf = (rows: readonly Appointment[]) => rows.map(row => row._id);

test('the range of a day, its captions, and the way to the next one', () => {
  expect(getAppointmentRange('week', DAY)).toEqual({ start: '2026-03-02', end: '2026-03-08' });
  // Weeks run from Monday to Sunday: the 8th is a Sunday and still closes the week that began on
  // the 2nd.
  expect(getAppointmentRange('week', '2026-03-08').start).toBe('2026-03-02');
  // 2028 is a leap year, so the end of the month has to be worked out and cannot come from a fixed
  // table of lengths.
  expect(getAppointmentRange('month', '2028-02-10')).toEqual({ start: '2028-02-01', end: '2028-02-29' });
  const label = (mode: 'day' | 'week' | 'month' | 'year') =>
    formatRangeLabel(mode, getAppointmentRange(mode, DAY));
  expect([label('year'), label('month'), label('week'), label('day')]).toEqual([
    '2026',
    'Mar 2026',
    '2 Mar – 8 Mar',
    '5 Mar',
  ]);
  expect(rangeHeading('week', DAY)).toBe('Week of Mar 2 – Mar 8');
  expect(rangeHeading('day', DAY)).toBe('Thu 05');
  // 1 April 2026 is a Wednesday whose week begins on Monday, 30 March, and the caption names the
  // month of that first day.
  expect(monthCaption('week', '2026-04-01')).toBe('March 2026');
  expect(weekStrip(DAY)[0]).toEqual({ date: '2026-03-02', weekday: 'MON', number: '02' });
  // A step by month keeps the day's number where the new month has it and otherwise takes its last
  // day: 31 January goes to 28 February, where plain date arithmetic would spill over into March.
  // Stepping back from January also changes the year.
  expect([
    stepDay('month', '2026-01-31', 1),
    stepDay('month', '2026-01-10', -1),
    stepDay('year', DAY, 1),
  ]).toEqual(['2026-02-28', '2025-12-10', '2027-03-05']);
});

test('who is named by nobody is called so, and beds by their number and ward', () => {
  const nobody = appointmentOf({});
  expect([shownDoctor(nobody), resolvePatientName(nobody)]).toEqual(['Not Assigned', 'Unknown']);
  // A bed without number and ward is still a bed and is called 'Bed'; no bed at all gives an empty
  // text.
  expect([
    formatBedLabel({ bedNumber: 'MW-01', wardName: 'Medical' }),
    formatBedLabel({ bedNumber: '', wardName: '' }),
    formatBedLabel(undefined),
  ]).toEqual(['Bed MW-01 · Medical', 'Bed', '']);
});

/**
 * Lets through whatever lies in March 2026: 'all' and the empty texts set no condition. The test
 * below spreads it and narrows one thing at a time, so a mismatch points at a single condition.
 */
const month: ListFilter = {
  range: getAppointmentRange('month', DAY),
  status: 'all',
  search: '',
  providerId: '',
};

test('a booking belongs to the lists whose day, state, doctor and words it fits', () => {
  const row = booked('new', '09:00');
  expect(fitsFilter(row, { ...month, search: 'patient NEW' })).toBe(true);
  expect(fitsFilter({ ...row, scheduledDate: iso('09:00', '2026-04-02') }, month)).toBe(false);
  expect(fitsFilter(row, { ...month, status: 'cancelled' })).toBe(false);
  expect(fitsFilter(row, { ...month, providerId: 'd2' })).toBe(false);
  // A row without an id is dropped, and of two rows with the same id one is left.
  expect(idsOf(withoutRepeats([booked('a', '09:00'), appointmentOf({}), booked('a', '10:00')]))).toEqual([
    'a',
  ]);
});

test('what was just done stays on screen until the server says so, or had time to', () => {
  const before = [booked('a', '09:00')];
  // The patch is made at 1000 ms. At 2000 the server's row still says 'scheduled', so the patch is
  // kept and covers it. It goes once the row itself says 'checked_in', or at 31,001 ms, just over
  // 30 seconds after it was made, even if the server never confirmed it.
  const patches = addPatch({}, 'a', { status: 'checked_in' }, 1000);
  expect(withPatches(before, settlePatches(patches, before, 2000))[0]?.status).toBe('checked_in');
  expect(settlePatches(patches, [booked('a', '09:00', { status: 'checked_in' })], 2000)).toEqual({});
  expect(settlePatches(patches, before, 31_001)).toEqual({});
});

// Each case gives the fields laid over an 08:00 booking of 30 minutes, the time now, and whether
// it counts as missed. Its end is 08:30, so three hours later is 11:30, between the first two
// cases. A walk-in gets until 20:00, twelve hours after the start. A length of 720 minutes is not
// taken for a real end: that would be 20:00, and the booking would be missed by 23:59. A queue
// booking has the whole day, although its stored end is 00:15.
test.each<[string, Fields, string, boolean]>([
  ['three hours after its end', { endTime: undefined }, '11:31', true],
  ['a minute earlier', { endTime: undefined }, '11:29', false],
  ['without an end', { endTime: undefined, durationMinutes: 720 }, '23:59', false],
  ['when they are here', { status: 'checked_in' }, '23:59', false],
  ['of a walk-in who waits for hours', { isWalkIn: true }, '19:59', false],
  ['of a walk-in who has gone home by now', { isWalkIn: true }, '20:01', true],
  ['of a late caller who was just made a patient', { confirmedAt: iso('12:00') }, '14:59', false],
  ['while a change to it waits', { _isLocal: true }, '23:59', false],
  [
    'booked for the day',
    { bookingType: 'queue', startTime: iso('00:00'), endTime: iso('00:15') },
    '23:59',
    false,
  ],
])('no-show %s', (_case, fields, now, missed) => {
  expect(missedAppointments([booked('a', '08:00', fields)], at(now).getTime())).toHaveLength(missed ? 1 : 0);
});

// Too high a number gives the last page; zero, and text that is no number, give the first.
test('a typed page is one that there is', () => {
  expect([pageWithin('99', 12), pageWithin(0, 12), pageWithin('x', 12)]).toEqual([12, 1, 1]);
});

test('figures of the range come from the range; an answer without figures is no zero', () => {
  // 'scheduled' occurs twice on purpose: the 3 inside `range` must win over the 9 beside it, while
  // the total of 80 comes from outside the range. No waiting time is given, so a dash is expected.
  const answer = { data: { totalCount: 80, scheduled: 9, range: { appointments: 7, scheduled: 3 } } };
  expect(statisticsOf(answer, 'Today')).toMatchObject({
    totalAppointments: 80,
    scheduled: 3,
    rangeAppointments: 7,
    rangeLabel: 'Today',
    avgWaitTime: '—',
  });
  // A list where the figures should be has to fail loudly; otherwise the screen would show zeros
  // that nobody counted.
  expect(() => statisticsOf({ data: [] }, 'Today')).toThrow();
});

test('the queue: who waits, in the order of booking; whoever was not there goes behind', () => {
  // The order follows `createdAt`, not the time of the appointment: 'first' is due at 10:00 but
  // was booked at 08:10, before 'late' at 08:20. 'away' was booked earliest, yet being requeued at
  // 08:30 puts it behind both. Finished and missed rows come last and get no number. 'other day'
  // has its `scheduledDate` on the 5th but starts on the 6th, and the start decides.
  const rows = [
    booked('late', '08:00', { createdAt: iso('08:20') }),
    booked('away', '08:00', { createdAt: iso('07:00'), requeuedAt: iso('08:30') }),
    booked('missed', '08:00', { status: 'no_show', createdAt: iso('06:00') }),
    booked('seen', '08:00', { status: 'completed', createdAt: iso('06:00') }),
    booked('first', '10:00', { createdAt: iso('08:10') }),
    booked('other day', '08:00', { startTime: iso('08:00', '2026-03-06') }),
  ];
  const order = queueEntries(rows, DAY).map(({ appointment, position }) => `${position} ${appointment._id}`);
  expect(order).toEqual(['#1 first', '#2 late', '#3 away', '— seen', '— missed']);
  // A chosen hour narrows the queue to that doctor's bookings in it, here only 'first' at ten. An
  // hour chosen on another day is ignored, so all five rows of this day come back.
  const hour = { doctorKey: 'd1', doctorName: 'Dr. Kila', hour: 10, day: DAY };
  expect(queueEntries(rows, DAY, hour)).toHaveLength(1);
  expect(queueEntries(rows, DAY, { ...hour, day: '2026-03-06' })).toHaveLength(5);
  expect(queueDetail(rows[1]!, at('09:00').getTime())).toBe('Dr. Kila · requeued · booked 2h ago');
});

test('the schedule: a column for each doctor, crowded hours told short', () => {
  const rows = ['a', 'b', 'c', 'd', 'e'].map(id => booked(id, '08:10'));
  // Without a provider id the doctor's name becomes the key of the column, so this row stands in a
  // second column although the name is the same. Cells are found by the hour, here 9.
  const named = booked('f', '09:00', { providerId: undefined });
  const [first, second] = gridColumns([...rows, named], DAY);
  expect([first?.count, second?.key, second?.cells.get(9)?.length]).toEqual([5, 'Dr. Kila', 1]);
  // Three names are written out and the other two only counted.
  expect(condensedNames(rows)).toBe('Patient a | Patient b | Patient c +2 view more');
  // A day without bookings still gives one column, so the grid has something to say.
  expect(gridColumns([], DAY)).toMatchObject([{ name: 'No appointments this day', count: 0 }]);
});

// The outcome is `undefined` for no move at all, 'moved' for a plan that starts on the full hour,
// and any other text for part of a refusal. It is 08:30 and the card lasts 09:00 to 09:30, so the
// hour 8 is over. At 10 it would last until 10:30 and meet 'b' at 10:15. With 90 minutes from
// 14:00 it would end at 15:30 and run into 'c' at 15:15.
test.each<[string, Fields, number, string | undefined]>([
  ['its own hour', {}, 9, undefined],
  ['a free hour', {}, 13, 'moved'],
  ['an hour that has passed', {}, 8, 'Could not move Patient a: '],
  ['a timed booking', {}, 10, 'Dr. Kila already has Patient b booked'],
  ['a timed booking that it would run into', { durationMinutes: 90 }, 14, 'Dr. Kila already has Patient c'],
  ['somebody who only queues', {}, 11, 'moved'],
  ['another doctor’s booking', { providerId: 'd2' }, 10, 'moved'],
  ['anything, once it has begun', { status: 'in_progress' }, 13, undefined],
])('a card dropped on %s', (_case, fields, hour, outcome) => {
  const card = booked('a', '09:00', fields);
  const others = [booked('b', '10:15'), booked('q', '11:00', { bookingType: 'queue' }), booked('c', '15:15')];
  // The card itself is among the rows, as it is on the screen, and must not count as its own
  // obstacle.
  const plan = planMove(card, DAY, hour, [card, ...others], at('08:30'));
  if (outcome === undefined) expect(plan).toBeUndefined();
  else if (outcome === 'moved') expect(plan?.start).toEqual(at(`${hour}:00`));
  else expect(plan?.refusal).toContain(outcome);
});

test('rescheduling starts with the present times and refuses what has come already', () => {
  const queued = { bookingType: 'queue', durationMinutes: 45 } as const;
  expect(presentTimes(booked('a', '09:00', queued))).toMatchObject({
    scheduledDate: DAY,
    bookingType: 'queue',
    time: '09:00',
    toTime: '09:45',
  });
  expect(presentTimes(booked('a', '09:00', { durationMinutes: 60 })).toTime).toBe('10:00');
  // A queue booking that starts at midnight has no hour: it reads 'Any time', and it can still be
  // asked for at 15:00 of the same day, although 00:00 has passed.
  const anyTime = booked('a', '00:00', { bookingType: 'queue' });
  expect(rescheduleRequest(presentTimes(anyTime), '', at('15:00'))).toMatchObject({
    request: { scheduledDate: iso('00:00'), bookingType: 'queue' },
  });
  expect(dateAndTime(anyTime)).toBe('Thursday, 5 Mar 2026 | Any time');
  // An end before the start gives no negative length; the request carries 30 minutes. The reason
  // is trimmed. At 08:59 the start is still to come, but at 09:00 sharp it no longer is, so the
  // start has to be later than now.
  const times = { ...presentTimes(booked('a', '09:00')), toTime: '08:00' };
  expect(rescheduleRequest(times, ' Rain ', at('08:59'))).toEqual({
    request: { scheduledDate: iso('09:00'), reason: 'Rain', durationMinutes: 30, bookingType: 'timed' },
  });
  expect(rescheduleRequest(times, '', at('09:00'))).toEqual({
    problem: "You can't add past dates. Choose a date and time later than now.",
  });
});

test('a doctor’s shifts are found in either shape of the answer', () => {
  const id = 'a0b7cfa1-0000-4000-8000-000000000001';
  expect(shiftBlocks({ data: { [id]: { blocks: [{ startTime: '08:00' }] } } }, id)).toHaveLength(1);
  // A doctor who is not in the answer has no shifts, which is an empty list and no error.
  expect(shiftBlocks({ data: {} }, id)).toEqual([]);
});

test('expected waits: what is left of the consultation under way, then everybody before', () => {
  const now = at('09:20').getTime();
  // It is 09:20. 'a' began at 09:00 for 30 minutes, so 10 are left for 'b', and with the 15 of 'b'
  // it is 25 for 'c'. The rescheduled 'x' and 'y', who has a bed, are not counted. 'e' has no
  // doctor and goes to whoever is free first: Dr. Vagi after 30 minutes, not Dr. Kila after 55.
  // The label 'Checked In' is understood like the stored value.
  const rows = [
    booked('c', '10:00'),
    booked('b', '10:00', { status: 'Checked In', durationMinutes: 15 }),
    booked('a', '09:00', { status: 'in_progress', startedAt: iso('09:00') }),
    booked('x', '08:00', { status: 'rescheduled' }),
    booked('y', '08:00', { assignedBed: { bedNumber: 'W-1', wardName: 'West' } }),
    booked('d', '10:00', { providerId: 'd2', doctorName: 'Dr. Vagi' }),
    booked('e', '10:00', { providerId: '', doctorName: '' }),
  ];
  const waits = computeQueueWaits(rows, now).map(row => [row._id, row.waitTimeCalculated]);
  expect(waits).toEqual([
    ['a', 0],
    ['b', 10],
    ['c', 25],
    // Another doctor has time, and after that is the first who has.
    ['d', 0],
    ['e', 30],
  ]);
  // With a single doctor, those who name nobody wait in the same line, so each booking of 30
  // minutes pushes the next one back.
  const nobody = { providerId: '', doctorName: '' };
  const ofOneDoctor = [booked('f', '09:00', nobody), booked('g', '09:00'), booked('h', '09:00', nobody)];
  expect(computeQueueWaits(ofOneDoctor, now).map(row => row.waitTimeCalculated)).toEqual([0, 30, 60]);
  expect([0, 25, 60, 95].map(waitText)).toEqual(['Now', '~25 min', '~1 h', '~1 h 35 min']);
});

test('details say what is known', () => {
  const allowed = { notAvailable: true } as Parameters<typeof appointmentDetails>[1];
  const asked = { paymentMethod: 'cash', reminderPreferences: ['EMAIL', 'SMS'], patientEmail: 'a@b.org' };
  const row = booked('a', '09:05', { type: 'follow_up', callerPhone: '7', ...asked });
  const shown = appointmentDetails(row, allowed);
  // Entries without a value are left out before comparing; the others must match exactly, so a
  // further filled entry would fail the test.
  expect(Object.fromEntries(shown.filter(([, value]) => value))).toEqual({
    Doctor: 'Dr. Kila',
    'Date & Time': 'Thursday, 5 Mar 2026 | 09:05',
    Type: 'Follow Up',
    Booking: 'Timed (VIP)',
    Department: '—',
    Mode: 'In Person',
    Duration: '30 min',
    'Payment Method': 'Cash',
    Reminder: 'Email and SMS, to a@b.org',
  });
});
