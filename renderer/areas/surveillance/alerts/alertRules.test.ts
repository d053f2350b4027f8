/*
 * Checks the rules behind the alerts page on plain data: what is sent as a query, how the figures
 * are read from differing answers, how steps correct them, and which filters a visitor from
 * another page starts with. The cases for empty input matter as much as the others, because "not
 * known" must not turn into zero.
 */
import { expect, test } from 'vitest';
import { surveillanceAlertOf } from '../services/surveillanceAlert';
import { severityTone } from '../vocabulary';
import {
  alertCounts,
  alertQuery,
  alertTime,
  countsAfter,
  isNarrowed,
  NO_FILTERS,
  olderOpen,
  wantedFilters,
} from './alertRules';

// With no filter set, just the two dates remain. Without dates, as in the last call, the filters
// still go out.
test('only filters that narrow something are sent, and the state in lower case', () => {
  expect(alertQuery(NO_FILTERS, '2026-12-25', '2026-12-31')).toEqual({
    fromDate: '2026-12-25',
    toDate: '2026-12-31',
  });
  const filters = { ...NO_FILTERS, status: 'Investigating', search: 'Dengue' };
  expect(isNarrowed(filters)).toBe(true);
  expect(alertQuery(filters)).toMatchObject({ status: 'investigating', search: 'Dengue' });
});

// The second answer gives 4 new alerts though its one card would make 1, so the server's figure
// wins, while critical is missing and is counted from the card. The third is a bare list, and its
// figures all come from the two cards.
test.each([
  [{ total: 9, critical: 2, investigating: 3, new: 4, cards: [] }, [9, 2, 3, 4]],
  [{ data: { total: 9, newCount: 4, cards: [{ severity: 'Critical', status: 'NEW' }] } }, [9, 1, 0, 4]],
  [
    [{ severity: 'Critical', status: 'investigating' }, { status: 'New' }],
    [2, 1, 1, 1],
  ],
])('the figures above the list come from the server, else from its cards', (answer, figures) => {
  const { total, critical, investigating, newCount } = alertCounts(answer)!;
  expect([total, critical, investigating, newCount]).toEqual(figures);
});

// One alert goes from new to acknowledged to investigating. New falls from 4 to 3 and
// investigating rises from 3 to 4. Acknowledged has no figure of its own, so the first step alone
// only takes one away.
test('a step that the figures do not know yet moves its alert from one to the other', () => {
  const counts = { total: 9, critical: 2, investigating: 3, newCount: 4 };
  const step = (from: string, to: string) => ({ id: 'a', from, to, at: 1 });
  expect(countsAfter(counts, [step('new', 'acknowledged')])).toEqual({ ...counts, newCount: 3 });
  const both = [step('new', 'acknowledged'), step('acknowledged', 'investigating')];
  expect(countsAfter(counts, both)).toEqual({ ...counts, newCount: 3, investigating: 4 });
});

test('alerts that wait since before the days of the list are told of', () => {
  const shown = { total: 4, critical: 2, investigating: 1, newCount: 3 };
  // Investigating is 3 over all days and 1 in the list, which leaves 2 that are older. The total
  // of 20 against 4 does not enter, since it also counts alerts that no longer wait.
  expect(olderOpen({ ...shown, total: 20, investigating: 3 }, shown)).toBe(2);
  // A server that counts only the cards that it sends knows of fewer.
  expect(olderOpen({ ...shown, newCount: 1, investigating: 0 }, shown)).toBe(0);
});

test('whoever comes for one alert, or for those of a state, finds these alone', () => {
  expect(wantedFilters({ search: 'Dengue' })).toEqual({ ...NO_FILTERS, search: 'Dengue' });
  expect(wantedFilters({ status: 'Resolved' })).toEqual({ ...NO_FILTERS, status: 'Resolved' });
  // Undefined, and not a set of empty filters, tells the caller that nothing was asked for.
  expect(wantedFilters({})).toBeUndefined();
});

// Undefined lets the tiles show that the figures are unknown.
test('an empty answer counts nothing, which is not zero', () => {
  expect(alertCounts({})).toBeUndefined();
  expect(alertCounts(undefined)).toBeUndefined();
});

test('an alert without a place or a time shows so', () => {
  const alert = surveillanceAlertOf({ id: '1', category: 'Dengue' });
  expect([alert.programme, alert.place, alertTime(alert)]).toEqual(['Dengue', '', '—']);
  // Severity is read without regard to case. Medium shares the tone of watch, and an empty one
  // falls back to info.
  expect(['HIGH', 'Medium', 'critical', ''].map(severityTone)).toEqual(['high', 'watch', 'critical', 'info']);
});
