/*
 * Checks the rules behind the calendar without drawing it: ends of entries, reading the server's
 * answer, steps by state, days and dots, and the next shift. Times written without a zone are read
 * as local ones.
 */
import { expect, test } from 'vitest';
import { rosterShiftOf } from '#areas/staff/services/rosterRecords';
import { kindColor } from '#ui/schedule/kindColors';
import { calendarActionsFor } from './calendarActions';
import { daysToLoad, dotsOf, endOf, timelineEvents } from './calendarEvents';
import { nextShiftOf, rosterShiftsToCalendarEvents } from './rosterEvents';

const start = new Date('2026-03-10T20:00');

// All rows belong to the start at 20:00 above. A bare time takes the day of the start, a missing
// end gives one hour, and an end on the following day keeps its hour but is moved back.
test.each([
  ['21:30', '2026-03-10T21:30'],
  ['2026-03-10T22:00', '2026-03-10T22:00'],
  ['2026-03-11T23:00', '2026-03-10T23:00'],
  [undefined, '2026-03-10T21:00'],
  // Past midnight it goes on to the end of its day, and never ends before it starts.
  ['2026-03-11T06:00', '2026-03-10T23:59:59.999'],
])('an end given as %s is %s', (given, end) => {
  expect(endOf(start, given)).toEqual(new Date(end));
});

test('a day is read out of its hours, and an unreadable one is no free day', () => {
  const written = { holdReason: 'Theatre runs late', description: '' };
  const items = [
    { _id: 'a', startTime: '2026-03-10T08:00', type: 'on_call', source: 'schedule_event', ...written },
  ];
  const [event] = timelineEvents({ data: { days: [{ timeline: [{ items }, { items: [{ _id: 'b' }] }] }] } });
  expect(event).toMatchObject({ id: 'a', title: 'No Title', video: true });
  // Pairs with an empty text, as from the empty description, are left out of the comparison.
  expect(event?.notes.filter(([, text]) => text)).toEqual([['On hold because', 'Theatre runs late']]);
  expect(() => timelineEvents({ message: 'Gateway' })).toThrow();
});

// An empty status is judged as pending, which neither start nor hold accepts for an event.
test.each([
  ['schedule_event', '', ['complete', 'decline', 'request_reassignment', 'snooze']],
  ['schedule_event', 'missed', ['complete', 'note', 'reschedule', 'request_reassignment', 'snooze']],
  ['appointment', 'checked_in', ['pause', 'cancel', 'reschedule', 'suggest_follow_up']],
  ['appointment', 'completed', ['suggest_follow_up']],
] as const)('a %s that is "%s" offers %j', (source, status, actions) => {
  expect(calendarActionsFor({ source, status })).toEqual(actions);
});

test('a month asks for its own days, and shows at most three dots on each', () => {
  expect(daysToLoad('month', '2026-02-10')).toHaveLength(28);
  expect(daysToLoad('agenda', '2026-02-10')).toHaveLength(8);
  // With two types and room for three dots, the colours begin again with the first type.
  expect(dotsOf({ count: 7, types: ['follow_up', 'surgery'] })).toEqual(
    ['follow_up', 'surgery', 'follow_up'].map(type => kindColor(type)),
  );
});

test('the next shift is the one under way, else the one to come', () => {
  const shift = (id: string, from: string, to: string) =>
    rosterShiftOf({ id, shiftStart: from, shiftEnd: to });
  const events = rosterShiftsToCalendarEvents([
    shift('late', '2026-03-10T14:00', '2026-03-10T22:00'),
    shift('early', '2026-03-10T06:00', '2026-03-10T13:59'),
    shift('wrong', '2026-03-10T14:00', '2026-03-10T13:00'),
  ]);
  // The shift that ends before it starts is dropped, and the others are put in order of their
  // start.
  expect(events.map(({ slotId }) => slotId)).toEqual(['early', 'late']);
  const far = { shiftStart: '2026-03-10T20:00Z', shiftEnd: '2026-03-11T04:00Z' };
  const shiftDefinition = { timezone: 'Pacific/Port_Moresby' };
  const [there] = rosterShiftsToCalendarEvents([rosterShiftOf({ id: 's', ...far, shiftDefinition })]);
  // Port Moresby is ten hours ahead of UTC, so 20:00Z to 04:00Z reads as 06:00 to 14:00 there.
  expect(there?.hours).toEqual(['06:00', '14:00']);
  // A shift is live from its very start at 14:00, and at its end at 22:00 it no longer counts.
  expect(nextShiftOf(events, new Date('2026-03-10T14:00'))).toMatchObject({ slotId: 'late', live: true });
  expect(nextShiftOf(events, new Date('2026-03-10T22:00'))).toBeUndefined();
});
