/*
 * Checks how loosely shaped server answers become the tiles, averages, rows and CSV of facility
 * activity. Most cases pass a raw answer through readActivity and hand its result to activityTiles
 * or dailyAverages, which prefer told values over sums of the rows. The others call the helpers
 * for positions, rows and freshness directly with small records.
 */
import { expect, test } from 'vitest';
import {
  activityCsv,
  activityRow,
  activityTiles,
  dailyAverages,
  freshnessRow,
  isGoodRatio,
  positionOf,
  readActivity,
} from './activityRules';

const values = (rows: { label: string; value: string }[]) =>
  Object.fromEntries(rows.map(({ label, value }) => [label, value]));

test('tiles are read from a list, from named tiles, and else summed up', () => {
  const list = readActivity({ data: { kpis: [{ label: 'Total Visits', current: 40, trend: '-2%' }] } });
  expect(activityTiles(list)[0]).toMatchObject({ value: '40', trend: '-2%', isTrendKnown: true });
  const named = {
    total_visits: { current: 7, deltaPercent: 0 },
    labs: 3,
    doctors: { value: 2, deltaPercent: -3 },
  };
  const tiles = activityTiles(readActivity({ tiles: named }));
  // Results keep the fixed tile order, not that of the answer. Labs came as a bare number, so its
  // +0% is only the default.
  expect(tiles.map(({ value, trend }) => [value, trend])).toEqual([
    ['7', '+0%'],
    ['2', '-3%'],
    ['0', '+0%'],
    ['0', '+0%'],
    ['0', '+0%'],
    ['3', '+0%'],
  ]);
  const rows = [
    { visits: 5, type: 'hospital', referrals: 1, newPatients: 4 },
    { visits: '6', type: 'lab' },
  ];
  const bare = readActivity(rows);
  expect(values(activityTiles(bare))).toMatchObject({ 'Total Visits': '11', Hospitals: '1', Labs: '1' });
  // A bare list has no total, so its two rows count as complete and may be summed; Admitted adds
  // up newPatients.
  expect(values(dailyAverages(bare))).toMatchObject({ Referrals: '1', Approval: '—', Admitted: '4' });
  const week = readActivity({
    summary: { referrals: 91, approved: 9 },
    facilities: rows,
    meta: { total: 50 },
  });
  // 91 / 7 is 13 and 9 / 7 rounds to 1.3. Only 2 of 50 rows are here, so Admitted is not summed
  // from them.
  expect(values(dailyAverages(week, 7))).toMatchObject({ Referrals: '13', Approval: '1.3', Admitted: '—' });
  const silent = readActivity({ summary: { admitted: 0 }, dailyAverages: { admitted: null } });
  // An average told as null beats the summary's 0: the name is present, so the sum is not used.
  expect(values(dailyAverages(silent))).toMatchObject({ Admitted: '—' });
});

test('pages are counted from the total, and there is always one', () => {
  // 45 rows at 20 a page fill two pages and part of a third.
  expect(readActivity({ facilities: [], meta: { total: 45 } }).totalPages).toBe(3);
  expect(readActivity({ facilities: [] }).totalPages).toBe(1);
  expect(readActivity({ facilities: [], pagination: { totalPages: 9 } }).totalPages).toBe(9);
});

test('a position belongs to one facility, whoever has the same name', () => {
  const positions = [
    { id: 'a', name: 'Health Post', lat: -6, lng: 147 },
    { id: 'b', name: 'Nowhere', lat: 0, lng: 147 },
  ];
  expect(positionOf({ id: 'a', facility: 'Renamed' }, positions)).toEqual({ lat: -6, lng: 147 });
  // An unknown identifier does not fall back to the name, even though the name matches.
  expect(positionOf({ id: 'other', facility: 'Health Post' }, positions)).toBeUndefined();
  expect(positionOf({ facility: 'HEALTH POST' }, positions)).toEqual({ lat: -6, lng: 147 });
  // A latitude of 0 counts as no position.
  expect(positionOf({ id: 'b', facility: 'Nowhere' }, positions)).toBeUndefined();
});

test('the file keeps quotes and runs no formula', () => {
  const csv = activityCsv([
    { name: 'The "Old" Clinic', visits: 3 },
    { name: '=HYPERLINK("x")', ratio: '+4.2%' },
  ]);
  const [, first, second] = csv.split('\n');
  // The ratio falls back to a plain hyphen, which skips the formula guard; other missing cells get
  // a dash.
  expect(first).toBe('"The ""Old"" Clinic","—","—","—","—","—","—","3","—","—","—","-"');
  expect(second?.startsWith(`"'=HYPERLINK(""x"")"`)).toBe(true);
  expect(csv.endsWith('\n')).toBe(false);
});

test('a row shows what there is', () => {
  const row = activityRow({ facilityId: 'f', facilityName: 'Lae', date: '2026-03-05', support: 4 });
  expect(row).toMatchObject({ id: 'f', facility: 'Lae', date: 'Mar 5, 2026', ratio: '0%' });
  // Index 2 is support staff, read here from its second name.
  expect(row.counts[2]).toBe('4');
  // The staff of a facility is known, also where it has told nothing of the day.
  expect(row).toMatchObject({ isSilent: true, told: expect.arrayContaining([true, false]) });
  // testsDone has no column among the counts, yet it ends the silence.
  expect(activityRow({ testsDone: 3 }).isSilent).toBe(false);
  expect(['3%', '0%', '-2%', 'none'].map(isGoodRatio)).toEqual([true, true, false, false]);
});

test.each([
  [5, 'Fresh'],
  [30, 'Stale'],
  [72, 'Stale'],
  [73, 'Offline'],
])('%d hours after the last report a facility is %s', (hours, status) => {
  // A fixed clock keeps the limits exact: 72 hours is still Stale.
  const now = Date.parse('2026-12-31T12:00:00Z');
  const lastSubmittedAt = new Date(now - hours * 3_600_000).toISOString();
  expect(freshnessRow({ facilityName: 'Lae', lastSubmittedAt }, now).status).toBe(status);
  expect(freshnessRow({ name: 'Lae', lastReceivedAt: lastSubmittedAt }, now).status).toBe(status);
});
