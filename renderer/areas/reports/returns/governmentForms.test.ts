/*
 * Checks the returns from definition to drawn text, without rendering any component. Most cases go
 * through `drawn`, which finds a form by its id, prepares the answer for the period and then reads
 * tiles, tables and figures as strings. The rest check what is reported as missing, how files and
 * pages are named, and how periods are cut and written. Forms are looked up in the real list, so a
 * changed label, column or order in a definition can fail a test here.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { drawTable, figureText, uncountedOn, unreported } from './formValues';
import { governmentFormOf, pageName, preparedAnswer, printFileName } from './governmentForms';
import { formatReportPeriod, periodDays, periodSpan, returnPeriods } from './reportDays';

const march = { start: '2024-03-01', end: '2024-03-31' };

/** What a form draws of an answer: its tiles, and the cells of a card or of a page's sections. */
function drawn(id: string, answer: Fields, { start, end } = march) {
  const form = governmentFormOf(id)!;
  // Preparation comes first, since tiles, tables and the note all read fields that `prepare` may
  // have worked out, such as `sums.male`.
  const data = preparedAnswer(form, answer, start, end);
  return {
    tiles: Object.fromEntries(form.tiles.map(tile => [tile.label, figureText(data, tile)])),
    // The first index picks the tab and the second a card within it; `section` does the same with
    // page and section.
    card: (tab: number, index = 0) => drawTable(data, form.cards[tab]![index]!),
    section: (page: number, index = 0) => drawTable(data, form.pages[page]!.sections[index]!),
    figures: (page: number) =>
      Object.fromEntries((form.pages[page]!.figures ?? []).map(each => [each.label, figureText(data, each)])),
    note: form.cards[0]![0]!.note?.(data),
  };
}

test('the emergency department has a row a day, and says which visits have none', () => {
  // One row is found by its date, one by its day number, which is enough within a single month.
  // The April row lies outside the period, so its 50 appear nowhere.
  const dailyAttendance = [
    { date: '2024-03-02T08:00:00Z', male: 2, female: 1, other: 0, total: 3 },
    { day: 5, male: 1, female: 1, other: 1, total: 3 },
    { date: '2024-04-01', male: 50, female: 0, other: 0, total: 50 },
  ];
  const form = drawn('ae-monthly', { totalVisits: 8, avgWaitTime: 43.5, dailyAttendance });
  const { rows, total } = form.card(0);
  expect(rows).toHaveLength(31);
  expect([rows[0], rows[1], rows[4]]).toEqual([
    ['1 Mar', '0', '0', '0', '0'],
    ['2 Mar', '2', '1', '0', '3'],
    ['5 Mar', '1', '1', '1', '3'],
  ]);
  // The placed rows give 2 + 1, 1 + 1 and 0 + 1. The last cell is the reported 8, not their sum of
  // 6, and the note names the difference of 2.
  expect(total).toEqual(['Total', '3', '2', '1', '8']);
  expect(form.section(0)).toEqual(form.card(0));
  expect(form.tiles).toEqual({ 'Total Visits': '8', Male: '3', Female: '2', 'Avg Wait (min)': '44' });
  expect(form.note).toBe('The total holds 2 visits that belong to none of these days.');
});

test('a row with a day number alone counts once, not in every month of a quarter', () => {
  const dailyAttendance = [{ day: 5, male: 1, female: 0, other: 0, total: 1 }];
  // From March to May, day 5 could mean three dates, so the row is placed on none of them. Its
  // visit stays in the total and turns up in the note, here in the singular.
  const quarter = drawn('ae-monthly', { totalVisits: 1, dailyAttendance }, { ...march, end: '2024-05-31' });
  expect(quarter.tiles.Male).toBe('0');
  expect(quarter.note).toBe('The total holds 1 visit that belongs to none of these days.');
});

// A rate that was reported as zero reads "0.0%" and one that was not reported reads "0%". It is
// not worked out from the counts either: 3 of 9 does not become 33.3%.
test.each<[what: string, id: string, answer: Fields, tile: string, text: string]>([
  ['numeric text, halves upward', 'nhis-inpatient-monthly', { avgLos: '4.25' }, 'Avg LOS (days)', '4.3'],
  ['no length of stay', 'nhis-inpatient-monthly', {}, 'Avg LOS (days)', '0'],
  ['whole percent', 'hospital-wide-data', { occupancyPercent: 72.5 }, 'Occupancy %', '73%'],
  ['no occupancy', 'hospital-wide-data', { occupancyPercent: null }, 'Occupancy %', '0%'],
  ['a rate', 'surv1-tally', { positivityRate: 12.345 }, 'Positivity Rate', '12.3%'],
  ['a rate of none', 'surv1-tally', { positivityRate: 0 }, 'Positivity Rate', '0.0%'],
  ['a rate nobody gave', 'surv1-tally', { totalTested: 9, totalPositive: 3 }, 'Positivity Rate', '0%'],
  ['a count inside', 'malaria-monthly', { totals: { totalCases: 1234 } }, 'Total Cases', '1,234'],
])('figures: %s', (_, id, answer, tile, text) => {
  expect(drawn(id, answer).tiles[tile]).toBe(text);
});

test('screen and paper say what is missing in their own ways', () => {
  const stays = drawn('copd-admission', {
    totalAdmissions: 9,
    admissionsByWard: [{ ward: '', admissions: 4, discharges: 2, deaths: 0, avgLos: 3 }],
  });
  expect(stays.card(0).rows).toEqual([['Unassigned', '4', '2', '0', '3.0']]);
  // The total row reads the answer's own totals instead of adding up the rows: 9 admissions
  // although the ward has 4, and 0 discharges although it has 2. An average has no total, hence
  // the dash.
  expect(stays.section(0).total).toEqual(['Total', '9', '0', '0', '—']);
  expect(drawn('nhis-inpatient-monthly', {}).figures(0)['Avg LOS']).toBe('0 days');

  const diagnosis = { topDiagnoses: [{ diagnosis: 'Cough', count: 2 }] };
  // A diagnosis without a code shows "N/A" on this card but a blank cell on the national TB page
  // below.
  expect(drawn('copd-children', diagnosis).card(1).rows).toEqual([['1', 'Cough', 'N/A', '2']]);
  expect(drawn('tb-monthly-national', diagnosis).section(1, 2).rows).toEqual([['Cough', '', '2']]);
  expect(drawn('tb-report', {}).card(0).empty).toBe('No TB cases in this period');
  expect(drawn('tb-report', {}).section(0).empty).toBe('No TB cases');
  expect(drawn('copd-children', {}).section(1).empty).toBeUndefined();
});

test('some lists bring their own columns, or a single row', () => {
  const blood = drawn('blood-transfusion-monthly', { screening: { screened: 40, reactive: 2 } });
  // A single object in place of a list becomes one row, with headings made from its keys.
  expect(blood.card(1)).toMatchObject({
    headings: [{ label: 'Screened' }, { label: 'Reactive' }],
    rows: [['40', '2']],
  });
  expect(blood.section(1).rows).toEqual([['40', '2']]);
  expect(blood.card(3)).toMatchObject({ rows: [], empty: 'No data available.' });
  const births = drawn('maternal-indicators', { byBirthWeight: [{ range: '2,500 g', count: 3 }] });
  // The four birth metrics are fixed rows, so they appear with 0 even when the answer holds none
  // of them.
  expect(births.section(0, 0).rows.map(([metric, count]) => `${metric} ${count}`)).toEqual([
    'Total Births 0',
    'Live Births 0',
    'Stillbirths 0',
    'Caesarean 0',
  ]);
  expect(births.section(0, 2).rows).toEqual([['2,500 g', '3']]);
  const result = { finalResult: 'positive', result: 'reactive', count: 1 };
  const tests = drawn('surv1-monthly', { byResult: [result] });
  // Paper keeps two columns and shows the final result, while the screen card has a column for
  // each of the three fields.
  expect(tests.section(1, 1).rows).toEqual([['positive', '1']]);
  expect(tests.card(1, 1).headings.map(({ label }) => label)).toEqual(['Final Result', 'Result', 'Count']);
});

test('what the server left out is named, and an answer without any of it is none', () => {
  const malaria = governmentFormOf('malaria-monthly')!;
  const totals = { totalCases: 0, uniquePatients: 0, male: 0, female: 0 };
  // An empty list counts as reported, and so does a total of 0; what is named is the list whose
  // key is absent.
  expect(unreported(malaria, { totals, bySpecies: [], byAgeGender: [] })).toEqual({
    missing: ['By Visit Type'],
    isAll: false,
  });
  // `loadGovernmentForm` turns `isAll` into an error, so that such an answer is never drawn as a
  // form full of zeros.
  expect(unreported(malaria, { status: 'ok' }).isAll).toBe(true);
  // Only the paper counts new cases.
  const leprosy = { totals, byType: [], byClassification: [], byAgeGender: [] };
  expect(unreported(governmentFormOf('leprosy-monthly')!, leprosy).missing).toEqual(['New Cases']);
});

test('paper that goes out alone says what on it was not counted', () => {
  const [daily, ages] = governmentFormOf('ae-monthly')!.pages;
  // The section on this page has no title to be named by, so the wording falls back to "the
  // table".
  expect(uncountedOn(daily!, { ageGroupGender: [] })).toEqual(['the table', 'the total']);
  expect(uncountedOn(ages!, { ageGroupGender: [] })).toEqual([]);
  const [stays] = governmentFormOf('copd-admission')!.pages;
  const counted = { totalAdmissions: 2, totalDischarges: 1, admissionsByWard: [], admissionsByType: [] };
  // A single absent total is named by its column, an absent list by its title.
  expect(uncountedOn(stays!, counted)).toEqual(['the total of Deaths', 'Admissions by Source']);
  const [births] = governmentFormOf('maternal-indicators')!.pages;
  const answer = {
    deliveries: { totalBirths: 0, liveBirths: 0, stillbirths: 0 },
    ancCoverage: {},
    byApgar: [],
  };
  expect(uncountedOn(births!, answer)).toEqual(['Caesarean', 'By Birth Weight']);
});

test('a file says its form, its days and its pages', () => {
  const form = governmentFormOf('ae-monthly')!;
  // Indexes count from 0 and the file name from 1, so [0, 2] gives "pages-1-3".
  expect(printFileName(form, march, [0, 2])).toBe('A&E Statistics-2024-03-01-to-2024-03-31-pages-1-3.pdf');
  expect(printFileName(form, march, [0, 1, 2, 3, 4, 5, 6])).toMatch(/-all-pages\.pdf$/);
  expect(pageName(form, 2)).toBe('Triage Categories');
  expect(pageName(governmentFormOf('ophthalmology-annual')!, 3)).toBe('Low Vision / Blindness');
});

test('the days of a period, and how they are written', () => {
  // The range crosses the end of February in a leap year, so the 29th must be there.
  expect(periodDays('2024-02-27', '2024-03-02').map(({ date, label }) => `${date} ${label}`)).toEqual([
    '2024-02-27 27 Feb',
    '2024-02-28 28 Feb',
    '2024-02-29 29 Feb',
    '2024-03-01 1 Mar',
    '2024-03-02 2 Mar',
  ]);
  // An end before the start gives no days instead of an error.
  expect(periodDays('2024-03-02', '2024-03-01')).toEqual([]);
  expect(formatReportPeriod('2024-03-05', '2024-03-05')).toBe('5 Mar 2024');
  expect(formatReportPeriod(march.start, march.end)).toBe('1 Mar 2024 — 31 Mar 2024');
  expect(periodSpan(march)).toBe('1 to 31 Mar 2024');
});

test.each([
  ['month', '2026-01-01', '2025-12-01', '2025-12-31'],
  ['quarter', '2026-02-10', '2025-10-01', '2025-12-31'],
  ['year', '2026-12-31', '2025-01-01', '2025-12-31'],
] as const)('a return for a %s opens with the last whole one', (frequency, today, start, end) => {
  // Index 0 is the period still running and index 1 the one before it. Even on 31 December the
  // year is not over, so 2025 is the last whole one.
  expect(returnPeriods(frequency, today)[1]!.days!(today)).toEqual({ start, end });
});
