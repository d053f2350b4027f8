/*
 * Checks the rules by which a clinic's form and team suggestion become a theatre request, and the
 * booking and linking that follow. Most cases pass their own clock, so the outcome doesn't hang on
 * the day they run. The last test relies on what `bookAndLink` remembers per entry id between
 * calls, so its three calls must stay in this order.
 */
import { expect, test } from 'vitest';
import { bookAndLink } from './theatreRequests';
import {
  buildTeamRequest,
  EMPTY_THEATRE_TEAM,
  firstSlot,
  isStillAhead,
  maySeekSlot,
  slotProblem,
  slotRequest,
  teamSummary,
} from './theatreSlot';

const alice = { userId: 'u1', name: 'Dr Alice Namaliu', role: 'Surgeon' };
const counts = (given: object) => ({
  ...EMPTY_THEATRE_TEAM,
  counts: { ...EMPTY_THEATRE_TEAM.counts, ...given },
});

test('only numbers above zero ask for people, and a note alone is a request too', () => {
  expect(buildTeamRequest(counts({ surgeons: '3', runners: '0', scrubNurses: '-1' }))).toEqual({
    surgeons: 3,
  });
  expect(buildTeamRequest(counts({ surgeons: '15' }))).toEqual({ surgeons: 15 });
  expect(buildTeamRequest({ ...EMPTY_THEATRE_TEAM, note: ' second scrub ' })).toEqual({
    note: 'second scrub',
  });
  expect(buildTeamRequest(EMPTY_THEATRE_TEAM)).toBeUndefined();
});

test('a team reads as people know it', () => {
  expect(teamSummary({ ...counts({ runners: '1' }), surgeon: alice })).toBe(
    'Dr Alice Namaliu (lead) · 1 staffing requirement',
  );
  // A note travels with the request but is no counted role, so the summary stays empty.
  expect(teamSummary({ ...EMPTY_THEATRE_TEAM, note: 'only a note' })).toBe('');
});

test('nobody asks for a time that is over', () => {
  const form = { theatreId: '', date: '2026-03-05', time: '09:00', duration: 90, notes: '' } as const;
  expect(slotProblem(form, undefined, new Date(2026, 2, 5, 8))).toBeUndefined();
  expect(slotProblem(form, undefined, new Date(2026, 2, 5, 12))).toMatch('has passed');
  // The time is judged before the duration, so the clock must stand before nine for this message
  // to be reached; '' becomes 0 minutes.
  expect(slotProblem({ ...form, duration: '' }, undefined, new Date(2026, 2, 5, 8))).toMatch('minutes');
  const evening = new Date();
  evening.setHours(20);
  // At eight in the evening nine o'clock is over, so the slot moves to tomorrow. Both calls get
  // the same `evening`.
  expect(slotProblem(firstSlot(90, undefined, evening), undefined, evening)).toBeUndefined();
});

test('any theatre is no theatre, and the start is a moment', () => {
  const form = { theatreId: '', date: '2025-03-05', time: '09:00', duration: 60, notes: ' ' } as const;
  const request = slotRequest(form, EMPTY_THEATRE_TEAM, 'Theatre 1');
  // Without a theatre id the given name is dropped, and notes of blanks leave no key.
  expect(request).toEqual({
    theatreName: null,
    scheduledStart: new Date(2025, 2, 5, 9).toISOString(),
    durationMinutes: 60,
  });
});

// A request stays ahead even when its day is over; a confirmed booking must start after the clock,
// and 09:00 is three hours before it.
test.each([
  ['requested', '2026-12-01', true],
  ['confirmed', '2027-01-02', true],
  ['confirmed', '2026-12-31', false],
  ['in_progress', '2027-01-02', false],
  ['completed', '2027-01-02', false],
])('whether the theatre still sends for somebody: %s for %s, %s', (status, day, isAhead) => {
  const scheduledStart = `${day}T09:00:00Z`;
  expect(isStillAhead({ status, scheduledStart }, new Date('2026-12-31T12:00:00Z'))).toBe(isAhead);
});

test('a slot is asked for again only once its booking is known to have come to nothing', () => {
  const live = (status: string) => ({ status });
  expect(maySeekSlot('', undefined)).toBe(true);
  // A booking whose state isn't known blocks a new request.
  expect(maySeekSlot('b1', undefined)).toBe(false);
  expect(maySeekSlot('b1', live('confirmed'))).toBe(false);
  expect(maySeekSlot('b1', live('postponed'))).toBe(true);
});

test('where only the link failed, the next try books nobody a second time', async () => {
  const booked: string[] = [];
  const book = async () => {
    booked.push('booking');
    return `b${booked.length}`;
  };
  const wishes = { scheduledStart: '2027-01-05T09:00:00Z' };
  const cut = async () => {
    throw new Error('The line was cut');
  };
  await expect(bookAndLink({ _id: 'e1' }, wishes, book, cut)).rejects.toThrow('cut');
  const linked: string[][] = [];
  const link = async (...ids: string[]) => linked.push(ids);
  // The copied wishes give the same JSON text, so b1 is taken up again and only the link is tried.
  await bookAndLink({ _id: 'e1' }, { ...wishes }, book, link);
  expect([booked.length, linked]).toEqual([1, [['e1', 'b1']]]);
  // What was linked is over: the next request is a new one.
  await bookAndLink({ _id: 'e1' }, wishes, book, link);
  expect(linked.at(-1)).toEqual(['e1', 'b2']);
});
