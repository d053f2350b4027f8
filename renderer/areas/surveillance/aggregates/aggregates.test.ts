/*
 * Pins down the rules for the two export files and for the coverage figures, without rendering
 * anything. Raw objects go through the same readers as server answers, facilityFreshnessOf and
 * aggregateRowOf, so the tests cover the rules together with the defaults that these readers fill
 * in.
 */
import { expect, test } from 'vitest';
import { facilityFreshnessOf } from '../services/facilityFreshness';
import { aggregateRowOf } from '../services/surveillanceAggregate';
import { aggregatesCsv, exportedText, fhirText } from './aggregateRules';
import { coverageCounts, coverageLook, coverageRow } from './coverageRules';

// The first row has a count of 0 and gets "0", the second has none and gets "". The formula =1+1
// comes out with an apostrophe before it, and the file starts with a byte order mark.
test('the file of aggregates keeps zero apart from nothing, and no formula of a stranger', () => {
  const rows = [
    { periodType: 'weekly', programCode: 'A "B"', geographyCode: '=1+1', countValue: 0 },
    { periodType: 'weekly' },
  ].map(aggregateRowOf);
  expect(aggregatesCsv(rows).split('\n')).toEqual([
    '\ufeffPeriod Type,Period Start,Programme,Indicator,Geo Level,Geo Code,Count,Refreshed',
    `"weekly","","A ""B""","","","'=1+1","0",""`,
    '"weekly","","","","","","",""',
  ]);
});

// The wrapper and the underscored field must both be gone from the text. The last check takes the
// fifth word of the message, which is where singular and plural differ.
test('only the Bundle gets into its file', () => {
  const bundle = { resourceType: 'Bundle', total: 1, _offlineCache: true };
  expect(fhirText({ success: true, data: bundle })).toEqual({
    text: JSON.stringify({ resourceType: 'Bundle', total: 1 }, null, 2),
    total: 1,
  });
  expect(() => fhirText({ success: false })).toThrow();
  expect([exportedText(1), exportedText(0)].map(text => text.split(' ')[4])).toEqual([
    'resource',
    'resources',
  ]);
});

/**
 * A fixed moment handed to coverageRow, so that the ages do not depend on when the test runs.
 */
const NOW = Date.parse('2026-12-31T12:00:00Z');
// Each pair sits on both sides of a limit: 59 and 60 minutes for the hour, 1439 and 1440 for the
// day.
test.each([
  [59, '59m ago'],
  [60, '1h ago'],
  [1439, '23h ago'],
  [1440, '1d ago'],
])('a report of %i minutes ago is %s', (minutes, age) => {
  const lastSubmittedAt = new Date(NOW - minutes * 60_000).toISOString();
  expect(coverageRow(facilityFreshnessOf({ lastSubmittedAt, status: 'fresh' }), NOW).lastSubmitted).toBe(age);
});

test('whoever has never reported is offline, whatever the server calls it', () => {
  const row = coverageRow(facilityFreshnessOf({ facilityId: 'f', status: 'fresh' }));
  expect(row).toMatchObject({ status: 'offline', lastSubmitted: 'Never', name: '—' });
  // The server's figures differ from the single row on purpose, so that each result shows which
  // source was used: the row, the summary, or the earlier counts.
  const answer = { summary: { fresh: 90, stale: 4, offline: 6 } };
  expect(coverageCounts([row], { isWhole: true, answer })).toEqual({ fresh: 0, stale: 0, offline: 1 });
  expect(coverageCounts([row], { isWhole: false, answer })).toEqual(answer.summary);
  expect(coverageCounts([row], { isWhole: false, answer: {}, before: answer.summary })).toEqual(
    answer.summary,
  );
  expect([coverageLook('OFFLINE').label, coverageLook('not known').label]).toEqual(['Offline', 'Not Known']);
});
