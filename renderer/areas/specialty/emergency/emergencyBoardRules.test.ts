/*
 * Checks the board rules on records that went through emergencyBoardOf, so reading the server's
 * answer is exercised too. The three visits run from complete to nearly empty, and the fixed clock
 * keeps the durations stable.
 */
import { expect, test } from 'vitest';
import { findVisits, isBoarding, ownCounts, waitingText } from './emergencyBoardRules';
import { emergencyBoardOf } from './emergencyRecords';

const now = Date.parse('2026-12-30T12:00:00Z');
const { visits } = emergencyBoardOf({
  board: [
    {
      id: '1',
      firstName: 'Mary',
      lastName: 'Kila',
      arrivalDate: '2026-12-29T11:00:00Z',
      priority: 'level_2',
      status: 'observation',
      wait: { stage: 'observation', waitingMinutes: 45, targetMinutes: 10, breached: true },
    },
    {
      id: '2',
      arrivalDate: '2026-12-30T11:00:00Z',
      chiefComplaint: 'Snake bite',
      wait: { waitingMinutes: 60 },
    },
    { id: '3' },
  ],
});

test('whoever has been there for more than a day is boarding, and still counts as kept overnight', () => {
  expect(visits.map(visit => isBoarding(visit, now))).toEqual([true, false, false]);
  // From 11:00 one day to 12:00 the next is 25 hours, hence 1500 minutes, which is over the 1440
  // limit.
  expect(ownCounts(visits, now)).toEqual({ boarding: 1, overnight: 1, level2Breaches: 1, longestWait: 1500 });
  expect(ownCounts([], now).longestWait).toBe(0);
});

test('a wait reads with its target, where there is one', () => {
  expect(visits.map(waitingText)).toEqual(['45 min / 10 min — past target', '1 h', '—']);
});

test('people are found by name and complaint', () => {
  // The leading space and the capitals must not matter, and an empty search keeps everybody.
  expect(findVisits(visits, ' kila').map(({ _id }) => _id)).toEqual(['1']);
  expect(findVisits(visits, 'SNAKE').map(({ _id }) => _id)).toEqual(['2']);
  expect(findVisits(visits, '')).toHaveLength(3);
});
