/*
 * Puts six rows around one boundary instant and compares the numbers that requestsSince keeps.
 */
import { expect, test } from 'vitest';
import { requestsSince } from './requestPeriod';

test('a new month hides only what was finished before it', () => {
  // One minute short of the boundary, so these five rows can stay only by being open or
  // unanswered. The row "new" is cancelled and stays because it came exactly at the boundary.
  const before = '2026-03-31T13:59:00.000Z';
  const rows = [
    { number: 'new', status: 'cancelled', receivedAt: '2026-03-31T14:00:00.000Z' },
    { number: 'pending', status: 'pending', receivedAt: before },
    { number: 'parts', status: 'waiting_parts', receivedAt: before },
    { number: 'unconfirmed', status: 'completed', receivedAt: before },
    { number: 'confirmed', status: 'completed', confirmedAt: before, receivedAt: before },
    { number: 'cancelled', status: 'cancelled', receivedAt: before },
  ].map(row => ({ confirmedAt: '', ...row }));
  const shown = requestsSince(rows, '2026-03-31T14:00:00.000Z').map(({ number }) => number);
  expect(shown).toEqual(['new', 'pending', 'parts', 'unconfirmed']);
  expect(requestsSince(rows, '')).toEqual(rows);
});
