/*
 * Checks how feed items become calendar events, how these are grouped into hours and day dots, and
 * which steps each status offers. Items go through the same conversion as in the calendar, so the
 * tests also cover its sorting and defaults.
 */
import { expect, test } from 'vitest';
import { kindColor } from '#ui/schedule/kindColors';
import { LAB_TASK_ACTIONS } from './taskActions';
import { clusterEventsByHour, dotsOf, eventsOf, isLabRequest, toLabCalendarEvent } from './taskRules';

/**
 * The start time doubles as the identifier, which keeps tasks apart unless a test overrides it.
 */
const task = (startTime: string, more: object = {}) => ({
  id: startTime,
  title: 'Controls',
  startTime,
  ...more,
});
const at = (text: string) => `2026-03-10T${text}:00`;

// The start is 09:10. No end means one hour, so 10:10. An end at 12:00 the next day is moved to
// 12:00 on the start day, but 06:00 would then lie before the start, so that end stays on its own
// day.
test.each([
  ['nothing', undefined, '2026-03-10T10:10:00'],
  ['a clock time', '11:30', '2026-03-10T11:30:00'],
  ['the next day', '2026-03-11T12:00:00', '2026-03-10T12:00:00'],
  ['the next morning, before its start', '2026-03-11T06:00:00', '2026-03-11T06:00:00'],
])('an end given as %s', (_, endTime, expected) => {
  expect(toLabCalendarEvent(task(at('09:10'), { endTime }))?.end).toEqual(new Date(expected));
});

test('a request is one in any spelling, and what has no time is left out', () => {
  const [request, ...others] = eventsOf([
    task('soon'),
    task(at('09:00'), { id: 'r1', sourceType: 'lab_request' }),
  ]);
  expect(others).toEqual([]);
  expect(request).toMatchObject({ id: 'r1' });
  expect(isLabRequest(request!)).toBe(true);
});

test('each hour of a day holds one block', () => {
  // Given out of order on purpose: 9:10 and 9:50 share the nine o'clock block, 12:20 gets its own.
  const events = eventsOf([task(at('09:50')), task(at('09:10')), task(at('12:20'))]);
  const [crowd, single] = clusterEventsByHour(events);
  expect(crowd).toMatchObject({ title: '2 Tasks', time: '9:10 AM', start: new Date(at('09:00')) });
  expect(crowd?.hiddenEvents.map(({ time, start }) => time ?? start.getMinutes())).toEqual([10, 50]);
  expect(single).toMatchObject({ title: 'Controls', time: '12:20 PM', end: new Date(at('13:00')) });
});

test('a day has up to three dots; what the month says of it goes before the tasks that are here', () => {
  const events = eventsOf([task(at('09:00'), { type: 'training' })]);
  // Seven tasks are cut to three dots, and the two types repeat in turn to fill them.
  const busy = { day: '2026-03-10', count: 7, types: ['training', 'delivery'] };
  expect(dotsOf('2026-03-10', [busy], events)).toEqual(
    ['training', 'delivery', 'training'].map(type => kindColor(type)),
  );
  // A summary that counts zero still wins over the loaded task, so no dot appears.
  expect(dotsOf('2026-03-10', [{ ...busy, count: 0 }], events)).toEqual([]);
  expect(dotsOf('2026-03-10', [], events)).toEqual([kindColor('training')]);
});

test.each([
  ['', 'Accept Start Complete Decline'],
  ['scheduled', 'Accept Start Complete Decline'],
  ['accepted', 'Start Hold Complete Decline'],
  ['in_progress', 'Hold Complete Decline'],
  ['on_hold', 'Resume Complete Decline'],
  ['confirmed', 'Complete Decline'],
  ['declined', ''],
])('a task that is "%s" offers: %s', (status, labels) => {
  const event = toLabCalendarEvent(task(at('09:00'), { status }))!;
  const offered = LAB_TASK_ACTIONS.filter(action => action.when?.(event) ?? true);
  expect(offered.map(({ label }) => label).join(' ')).toBe(labels);
});
