/*
 * Checks that changesOf compares only days and facilities with reports, and gives no percentage
 * when no whole day is left.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Call } from '#servers/kit/routes';
import { World } from '#servers/kit/world';
import { changesOf } from './figures';

afterEach(() => {
  vi.useRealTimers();
});

test('a hospital that has fallen silent, and a day that has just begun, are no decline', () => {
  vi.useFakeTimers({ now: new Date('2027-01-20T02:00:00Z') });
  const world = new World('changes', 'none');
  const table = (name: string) => world.table('surveillance', name);
  const call = { world, table, query: {}, user: {} } as unknown as Call;
  const changes = (from: string) => changesOf(call, { from, to: '2027-01-20' })(day => day.opd);
  for (const [_id, reportedUntil] of Object.entries({ lae: 0, goroka: -9, wewak: -60 }))
    table('facilities').add({ _id, reportedUntil, countryCode: 'PG', facilityType: 'hospital', beds: 100 });
  // Of these 14 days the running one is left out, and the usual sum is scaled to each hospital's
  // remaining days.
  expect(Math.abs(changes('2027-01-07')!)).toBeLessThan(15);
  // Only the running day is asked for, so no facility counts and usual is 0.
  expect(changes('2027-01-20')).toBeUndefined();
});
