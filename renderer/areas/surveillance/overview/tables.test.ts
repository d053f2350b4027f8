/*
 * Holds the rules behind the overview's tables, tiles and exports to examples with exact results.
 * The rows go in as a server might send them, often with fields left out, because much of what is
 * checked is how an unknown figure differs from a zero. No test needs a server or a page: plain
 * values go into the functions and plain values come out.
 */
import { expect, test } from 'vitest';
import { comparisonCsv, metricColumns, normalizeRegionalComparisonRow } from './comparisonRules';
import { countText, dailyActivityRow, ratioValue } from './dailyActivityRules';
import { averageTiles } from './headlineRules';
import { programmeSummary, programmesCsv } from './programmeRules';

test('small counts have two digits, unknown ones none', () => {
  // Padding is for whole numbers from 0 to 9, also when they come as text; 2.5 and -3 stay as they
  // are.
  expect([0, 9, 10, 2.5, -3, 'n/a', '7'].map(countText)).toEqual([
    '00',
    '09',
    '10',
    '2.5',
    '-3',
    'n/a',
    '07',
  ]);
  expect(['—', null, '', undefined].map(countText)).toEqual([undefined, undefined, undefined, undefined]);
  // "0%" is a ratio that somebody told, while the bare number 0 counts as none.
  expect(['10%', '10.5%', '0%', 0, 'abc', '—'].map(ratioValue)).toEqual([
    10,
    10.5,
    0,
    undefined,
    undefined,
    undefined,
  ]);
});

test('a day without a report is no day without patients', () => {
  // The ratio wasn't sent and follows from the other two: 12 of 40 is 30%. `visits` is missing and
  // has to stay null, not 0.
  expect(
    dailyActivityRow({ name: 'Lae', date: '2026-05-05', newPatients: 12, appointments: 40 }, 3),
  ).toMatchObject({
    facility: 'Lae',
    date: '5 May 2026',
    visits: null,
    ratio: '30%',
    isRatioTold: true,
    color: 'blue',
  });
  // With nothing to divide the ratio still reads "0%", so `isRatioTold` is what marks it as
  // unknown.
  expect(dailyActivityRow({ status: 'CRITICAL' }, 0)).toMatchObject({
    date: '—',
    ratio: '0%',
    isRatioTold: false,
    color: 'red',
  });
});

test.each([
  [{ performanceStatus: 'WATCH' }, 'Alert'],
  [{ alertStatus: 'alert' }, 'Critical'],
  [{}, 'Normal'],
])('the status %o is %s', (programme, status) => {
  expect(programmeSummary(programme, 0).status).toBe(status);
});

test('programmes say how they changed, and what nobody told', () => {
  const trend = (primaryMetric: object) => programmeSummary({ primaryMetric }, 0).trend;
  // 4.25 is rounded up to 4.3, and no change at all still carries a plus.
  expect([
    trend({ momChangePct: -2.46 }),
    trend({ momChangePct: 0 }),
    trend({ momChangePct: 1.5, momDirection: 'down' }),
    trend({ momChangePct: 4.25 }),
  ]).toEqual(['-2.5%', '+0%', '-1.5%', '+4.3%']);
  // Place 8 is one past the end of the palette of eight, so the first colour returns. `coverage`
  // was told, so it alone isn't marked as untold.
  expect(programmeSummary({ coverage: 135 }, 8)).toMatchObject({
    title: 'Unnamed',
    subtitle: 'Surveillance module',
    coverage: 'Coverage 135%',
    progress: 100,
    color: '#4599F6',
    untold: { status: true, trend: true, coverage: false },
  });
  // `map` hands the place of each row to `programmeSummary` as its second argument. The rows try
  // quotes and a comma in a code, and a name that a spreadsheet would run.
  const rows = [
    { code: 'TB, "new"', coverage: 9 },
    { name: '=1+1', trend: '4' },
  ].map(programmeSummary);
  expect(programmesCsv(rows)).toBe(
    [
      'Programme,Status,Coverage %,Trend',
      '"TB, ""new""","Normal","Coverage 9%","+0%"',
      `"'=1+1","Normal","Coverage 0%","+4"`,
    ].join('\n'),
  );
});

test('areas are compared by whatever their server tells', () => {
  const row = normalizeRegionalComparisonRow;
  expect(
    [{ alertCount: 1 }, { alertCount: 0 }, { alerts: { count: 1 } }, {}].map(each => row(each).alerts),
  ).toEqual(['1 alert', '0 alerts', '1 alerts', 'None']);
  // A single count stands on both sides, as in "7 / 7". An empty record gives question marks, and
  // no field at all a dash.
  expect(
    [{ facilities: { reporting: 12, total: 15 } }, { facilityCount: 7 }, { facilities: {} }, {}].map(
      each => row(each).facilities,
    ),
  ).toEqual(['12 / 15', '7 / 7', '? / ?', '—']);
  expect(
    [82, { coverage: 82 }, {}, undefined].map(
      immunization => row({ immunization }).metrics.immunization.text,
    ),
  ).toEqual(['82%', '82%', '—', '—']);
  const momase = row({
    regionName: 'Momase',
    subRegion: 'north',
    coverage: '96%',
    status: 'needs_review',
    ncd: 4,
  });
  expect(momase).toMatchObject({ statusType: 'normal', coverage: 96 });
  // Coverage is a number and goes without quotes, while the other cells of the row are quoted.
  expect(comparisonCsv([momase], 'Regions', metricColumns('NCD'))).toBe(
    'REGION,FACILITIES,COVERAGE,NCD,ALERTS,STATUS\n"Momase (north)","—",96,"4","None","Needs Review"',
  );
});

test('the sum of a period is no daily average', () => {
  const averages = new Map([['admitted', '1213']]);
  const values = (fields: object) =>
    Object.fromEntries(
      averageTiles({ averages, fields: { ...fields } }).map(tile => [tile.label, tile.value]),
    );
  // 900 referrals are a sum and must not show up; the tile takes the 27 of `avgReferrals`. Pending
  // has neither and stays a dash.
  expect(values({ summary: { referrals: 900 }, avgReferrals: 27 })).toMatchObject({
    Admitted: '1,213',
    Referrals: '27',
    Pending: '—',
  });
});
