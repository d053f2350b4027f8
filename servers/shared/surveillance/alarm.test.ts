/*
 * Plays reports into an in-memory world under a fake clock and checks which alerts evaluateRules
 * raises and how they read. Rules, events and alerts stay in that one world, so each report builds
 * on those before it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Call } from '#servers/kit/routes';
import { World } from '#servers/kit/world';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import { evaluateRules } from './alarm';

afterEach(() => {
  vi.useRealTimers();
});

test('an alert outlives midnight, grows with late reports, and names where most of the cases are', () => {
  vi.useFakeTimers({ now: new Date('2026-12-31T23:50:00Z') });
  const world = new World('alarm', 'none');
  const call = { world, table: (name: string) => world.table('surveillance', name) } as unknown as Call;
  call
    .table('indicators')
    .add({ _id: 'measles', code: 'MEASLES', name: 'Measles', programCode: 'COMMUNICABLE' });
  call.table('alert-rules').add({
    indicatorId: 'measles',
    countryCode: 'PG',
    geographyLevel: 'country',
    severity: 'critical',
    thresholdValue: 5,
    baselineWindowDays: 30,
    isEnabled: true,
  });
  const report = (eventDate: string, districtCode: string, countValue: number) => {
    // Moves the clock on so that this event is newer than the previous look, by which newsOf picks
    // what has come in.
    vi.advanceTimersByTime(60_000);
    call
      .table('events')
      .add({ indicatorCode: 'MEASLES', countryCode: 'PG', eventDate, districtCode, countValue });
    return evaluateRules(call).length;
  };
  const told = () =>
    call
      .table<AlertRow>('alerts')
      .all()
      .map(({ description }) => description);
  // Four cases stay below the threshold of 5; 4 + 1 = 5 reaches it, and equality is enough.
  expect([report('2026-12-31', 'MPL', 4), report('2026-12-31', 'MPL', 1)]).toEqual([0, 1]);
  expect(told()).toEqual(['Papua New Guinea · 5 cases on 31 Dec, all in Morobe, usual 0']);

  vi.setSystemTime(new Date('2027-01-01T00:05:00Z'));
  // The late report only updates the known alert, 5 + 2 = 7, so nothing is raised.
  expect([report('2026-12-31', 'MPM', 2), report('2027-01-01', 'MPL', 9)]).toEqual([0, 1]);
  // The 7 cases of the day before, spread over 30 days, give 0.23, rounded to 0.2.
  const cases = ['5 in Morobe and 2 in Madang, usual 0', 'all in Morobe, usual 0.2'];
  expect(told()).toEqual([
    `Papua New Guinea · 7 cases on 31 Dec, ${cases[0]}`,
    `Papua New Guinea · 9 cases on 1 Jan, ${cases[1]}`,
  ]);
});
