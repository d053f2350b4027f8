/*
 * Checks which operations still matter to the ward and which moment a dose gets from an hour
 * alone. Bookings are built from a few fields by `theatreBookingOf`, and the current time is
 * handed in as a fixed value, so the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest';
import { dosesInTheatre, momentOfDose, recentOperations } from './dosesInTheatre';
import { theatreBookingOf } from './theatreBooking';
import type { AnaesthesiaAgent } from './theatreRecords';

/**
 * Recent means less than 24 hours ago, so with this clock the limit is noon on 4 March. The
 * operation broken off at 22:00 that day is 14 hours old and counts; one in progress counts
 * however long ago it began.
 */
const now = Date.parse('2026-03-05T12:00:00Z');

test.each([
  [
    'under way since the day before yesterday',
    { status: 'in_progress', actualStartTime: '2026-03-03T09:00:00Z' },
    true,
  ],
  ['over since this morning', { status: 'completed', actualEndTime: '2026-03-05T09:00:00Z' }, true],
  ['broken off last night', { status: 'aborted', actualStartTime: '2026-03-04T22:00:00Z' }, true],
  ['over since last week', { status: 'completed', actualEndTime: '2026-02-26T09:00:00Z' }, false],
  ['planned for today', { status: 'confirmed', scheduledStart: '2026-03-05T09:00:00Z' }, false],
])('the ward asks what was given in an operation that is %s', (_, booking, isAsked) => {
  expect(recentOperations([theatreBookingOf(booking)], now)).toHaveLength(isAsked ? 1 : 0);
});

// The anaesthesia began at 23:10, so the earliest moment is 19:10. 23:50 fits on the same day;
// 00:20 would lie before 19:10 and moves to 6 March.
test.each([
  ['23:50', '2026-03-05T23:50:00'],
  ['00:20', '2026-03-06T00:20:00'],
  // The premedication came before.
  ['22:00', '2026-03-05T22:00:00'],
  ['', undefined],
  // Mistyped: at half past midnight it is still to come.
  ['08:20', undefined],
  ['24:10', undefined],
])('a dose of %s has the day of its operation', (time, moment) => {
  const booking = theatreBookingOf({ anaesthesiaStartTime: '2026-03-05T23:10:00' });
  const at = momentOfDose(time, booking, undefined, new Date('2026-03-06T00:30:00'));
  expect(at).toEqual(moment && new Date(moment));
});

// 13:40Z is 23:40 in Port Moresby, so 00:20 there falls on the next day, which is 14:20Z.
test('the hour of a dose is that of the hospital, whatever this computer is set to', () => {
  const booking = theatreBookingOf({ anaesthesiaStartTime: '2026-03-05T13:40:00Z' });
  const at = momentOfDose('00:20', booking, 'Pacific/Port_Moresby', new Date('2026-03-05T16:00:00Z'));
  expect(at).toEqual(new Date('2026-03-05T14:20:00Z'));
});

// Without a time the dose gets the end of the operation, else the earlier of now and 24 hours
// after the beginning: begun on 3 March at 09:00, it gets 4 March at 09:00.
test.each([
  ['goes on', { status: 'in_progress' }, '2026-03-05T12:00:00'],
  ['is over', { status: 'completed', actualEndTime: '2026-03-05T10:00:00' }, '2026-03-05T10:00:00'],
  [
    'they have left',
    { status: 'in_progress', outOfTheatreTime: '2026-03-05T10:30:00' },
    '2026-03-05T10:30:00',
  ],
  ['was broken off', { status: 'aborted' }, '2026-03-05T12:00:00'],
  [
    'nobody has ended',
    { status: 'in_progress', actualStartTime: '2026-03-03T09:00:00' },
    '2026-03-04T09:00:00',
  ],
])('a dose without a time in an operation that %s', (_, facts, before) => {
  const booking = theatreBookingOf({ actualStartTime: '2026-03-05T09:00:00', ...facts });
  const agents = [{ drug: 'morphine', dose: '5 mg', time: '' }] as unknown as AnaesthesiaAgent[];
  const [dose] = dosesInTheatre([{ booking, agents }], undefined, new Date('2026-03-05T12:00:00'));
  expect(dose).toMatchObject({ at: new Date(before).toISOString(), isTimeUnknown: true });
});
