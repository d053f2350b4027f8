import { beforeEach, expect, test, vi } from 'vitest';
import { analyticsTable } from './downloadAnalyticsCsv';
import { invalidateReportCache, readReport, reportCacheKey } from './reportCache';
import {
  compareWithPrior,
  coverageTone,
  formatCompactDollars,
  formatIndicatorPercent,
} from './reportFormats';
import { resolveReportPeriod } from './reportPeriod';
import { humanizeFieldKey, reportColumns, summaryEntries } from './reportRows';
import { getReportThresholds, REPORT_THRESHOLDS, storeReportThresholds } from './reportThresholds';
import { sectionError } from './useAnalyticsSection';

beforeEach(() => localStorage.clear());

test.each([
  ['today', '2026-03-15', '2026-03-15', 'Today'],
  ['7d', '2026-03-09', '2026-03-15', '7 days'],
  ['12m', '2025-03-16', '2026-03-15', '12 months'],
  ['thisQuarter', '2026-01-01', '2026-03-15', 'This quarter'],
  ['lastQuarter', '2025-10-01', '2025-12-31', 'Last quarter'],
  ['ytd', '2026-01-01', '2026-03-15', 'YTD'],
  ['lastYear', '2025-01-01', '2025-12-31', 'Last year'],
  ['custom', '2026-03-15', '2026-03-15', 'Custom'],
  ['of old', '2026-03-02', '2026-03-15', '14 days'],
])('the period "%s" runs from %s to %s', (preset, from, to, label) => {
  expect(resolveReportPeriod(preset, {}, '2026-03-15')).toMatchObject({ from, to, label });
});

test('own limits lie over the usual ones, and nonsense in their place counts for nothing', () => {
  storeReportThresholds({ losWarnDays: 4 });
  expect(getReportThresholds()).toEqual({ ...REPORT_THRESHOLDS, losWarnDays: 4 });
  localStorage.setItem('velto_reports_thresholds_v1', '[1');
  expect(getReportThresholds()).toEqual(REPORT_THRESHOLDS);
});

test('sections that ask for the same share an answer for 30 seconds, and none outlives a refresh', async () => {
  vi.useFakeTimers();
  const key = reportCacheKey('mix', [{ to: 'b', from: 'a' }]);
  expect(reportCacheKey('mix', [{ from: 'a', to: 'b' }])).toBe(key);
  const load = vi.fn(async () => ({ data: [1] }));
  expect(await Promise.all([readReport(key, load), readReport(key, load)])).toEqual([[1], [1]]);
  vi.advanceTimersByTime(29_000);
  await readReport(key, load);
  expect(load).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(2_000);
  await readReport(key, load);
  expect(load).toHaveBeenCalledTimes(2);

  let answer = (_: object) => {};
  const slow = readReport('slow', () => new Promise(resolve => (answer = resolve)));
  invalidateReportCache();
  answer({ data: 'old' });
  await slow;
  expect(await readReport('slow', async () => ({ data: 'new' }))).toBe('new');
  vi.useRealTimers();
});

test('a failure is told in the words of its server', () => {
  expect(sectionError({ data: { message: ['No dates', 'No ward'] } })).toBe('No dates; No ward');
  expect(sectionError(new Error(''))).toBe('Could not load this section.');
});

test.each([
  [120, 100, {}, { value: 20, direction: 'up', label: '+20% vs prior', isImprovement: true }],
  [80, 100, { higherIsBetter: false }, { value: -20, label: '-20% vs prior', isImprovement: true }],
  [5, 0, {}, null],
  [undefined, 3, {}, null],
])('%s after %s', (now, before, rules, said) => {
  const found = compareWithPrior(now, before, rules);
  if (said) expect(found).toMatchObject(said);
  else expect(found).toBeNull();
});

test('figures: money with the facility’s sign, what was not measured as a dash', () => {
  localStorage.setItem('velto_currency', 'PGK');
  expect([1_250_000, 1500, 999, 'none'].map(formatCompactDollars)).toEqual(['K1.3M', 'K1.5k', 'K999', 'K0']);
  expect([96, 85, 12, null].map(value => coverageTone(value).tone)).toEqual([
    ...['good', 'warning', 'critical', 'none'],
  ]);
  expect([formatIndicatorPercent({ value: 0 }), formatIndicatorPercent({ value: null })]).toEqual([
    '0%',
    '—',
  ]);
});

test('any rows as a table: fields with their words, without what only names records', () => {
  const id = 'c87b117c-28e0-4f58-a358-b9c398956e74';
  const columns = (...rows: object[]) => reportColumns(rows as never).map(({ title }) => title);
  expect(columns({ id, _id: id, patientId: id, name: 'Ada', avgWaitMinutes: 3 })).toEqual([
    ...['Name', 'Avg Wait Minutes'],
  ]);
  expect(columns({ patientId: id }, { patientId: 'MRN-1' })).toEqual(['Patient ID']);
  expect(humanizeFieldKey('no_show')).toBe('No show');
  expect(summaryEntries({ total: 0, _at: 1, wards: [], none: null })).toEqual([['total', 0]]);
});

test('a list of rows has the columns of its first one', () => {
  expect(analyticsTable([{ a: 1 }, { a: 2, b: 3 }]).columns).toEqual([{ key: 'a' }]);
  expect(analyticsTable(undefined)).toEqual({ columns: [], rows: [] });
});
