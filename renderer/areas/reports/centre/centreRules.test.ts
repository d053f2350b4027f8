/*
 * Pins down the rules behind the report centre: which departments and reports are listed, how
 * periods become days, and how values look on screen, in files and on paper. Nothing is rendered;
 * plain functions are called with small inputs, so each expectation doubles as a worked example.
 * The search tests run on the real catalogue, and a changed title or description there can change
 * their results.
 */
import { expect, test } from 'vitest';
import { REPORT_CATALOGUE } from '../services/reportCatalogue';
import {
  facilityDepartments,
  findReports,
  groupReports,
  periodCode,
  resolveReportCenterPeriod,
} from './centreRules';
import { governmentFormPaper, pagesOfRows, reportPaper } from './reportPaper';
import {
  displayValue,
  exportValue,
  findRows,
  reportFileName,
  rowsOfAnswer,
  sheetValue,
  tableColumns,
} from './reportValues';

// LAB and the code "laboratory" are one kind and count once. Dental and ENT are closed, and
// Gardens matches no kind. The laboratory brings in blood bank and histopathology, which come
// after the facility's own departments.
test('the departments of a facility: those that are open, each kind once, with what works inside of them', () => {
  expect(
    facilityDepartments([
      { templateCode: 'LAB', name: 'Pathology' },
      { code: 'OBG', name: 'Obstetrics & Gynaecology' },
      { name: 'Laboratory 2', code: 'laboratory' },
      { name: 'Dental', isActive: false },
      { name: 'ENT', status: 'disabled' },
      { name: 'Gardens' },
    ]),
  ).toEqual(['laboratory', 'maternity', 'blood_bank', 'histopathology']);
  // Linked kinds count even where the facility has no departments, and a false among them is
  // skipped.
  expect(facilityDepartments([], ['pharmacy', false])).toEqual(['pharmacy']);
});

/**
 * The filters that let every report through; each case below changes one of them.
 */
const all = { searchQuery: '', activeCat: 'all', activeDept: 'all' };

test('a department narrows its own reports alone, and a search looks as it was typed', () => {
  const found = findReports(REPORT_CATALOGUE, { ...all, activeDept: 'surgery' });
  // Four groups remain although a department is chosen, because that filter touches only reports
  // of the category "dept". Groups without reports would be missing from this list.
  expect(groupReports(found).map(({ key }) => key)).toEqual(['core', 'finance', 'dept', 'compliance']);
  expect(found.filter(({ cat }) => cat === 'dept').every(({ dept }) => dept === 'surgery')).toBe(true);
  // Blanks alone are no search, but blanks after a word belong to it, so "waits  " finds nothing.
  // Case does not matter, and a match may begin in the middle of a word, as "Y WAITS" does.
  expect(findReports(REPORT_CATALOGUE, { ...all, searchQuery: '  ' })).toHaveLength(REPORT_CATALOGUE.length);
  expect(findReports(REPORT_CATALOGUE, { ...all, searchQuery: 'waits  ' })).toEqual([]);
  expect(findReports(REPORT_CATALOGUE, { ...all, searchQuery: 'Y WAITS' }).map(({ id }) => id)).toEqual([
    'ed-wait-analysis',
  ]);
});

// Weeks run from Monday to Sunday, so Sunday 8 March closes the week of the 2nd. A week that began
// on Sunday would fail here.
test.each([
  ['today', '2026-03-08', '2026-03-08', 'Today — 8 Mar 2026'],
  ['this-week', '2026-03-02', '2026-03-08', 'This Week'],
  ['last-week', '2026-02-23', '2026-03-01', 'Last Week'],
  ['last-month', '2026-02-01', '2026-02-28', 'February 2026'],
])('on a Sunday "%s" is %s to %s', (word, startDate, endDate, label) => {
  // The day is handed in, so the result does not hang on the clock.
  expect(resolveReportCenterPeriod(word, '2026-03-08')).toEqual({ startDate, endDate, label });
  expect(resolveReportCenterPeriod('someday')).toBeUndefined();
});

test('a whole month opens under its name', () => {
  // Months in the code count from zero, so February is 1. One day short of the month already makes
  // a custom range.
  expect(periodCode('2026-02-01', '2026-02-28')).toBe('month-1-2026');
  expect(periodCode('2026-02-01', '2026-02-27')).toBe('custom-2026-02-01_2026-02-27');
});

// Each row holds a value, its type, the text on screen and the text in a file. They part ways for
// currency, which loses its thousands separator in a file, for booleans, which stay raw, and for
// nothing at all, which is a dash on screen and empty in a file. What does not fit its type is
// passed on as text.
test.each([
  [undefined, undefined, '—', ''],
  ['2025-03-05T10:00:00', 'date', '05/03/2025', '05/03/2025'],
  ['2025-03-05T00:00:00.000Z', 'date', '05/03/2025', '05/03/2025'],
  ['about 1960', 'date', 'about 1960', 'about 1960'],
  [1234.5, 'number', '1,234.5', '1,234.5'],
  [1234.5, 'currency', '1,234.50', '1234.50'],
  ['free', 'currency', 'free', 'free'],
  [true, 'boolean', 'Yes', 'true'],
  [0, 'boolean', 'No', '0'],
  [{ a: 1 }, undefined, '{"a":1}', '{"a":1}'],
] as const)('%j of the type %s', (value, type, shown, written) => {
  expect([displayValue(value, type), exportValue(value, type)]).toEqual([shown, written]);
});

test('spreadsheets get numbers and days, other columns their text', () => {
  expect(sheetValue(3, 'currency')).toBe(3);
  // The month of a Date counts from zero, so 2 is March, and the day is midnight in local time.
  expect(sheetValue('2026-03-05', 'date')).toEqual(new Date(2026, 2, 5));
  expect([sheetValue('soon', 'date'), sheetValue('', 'date'), sheetValue(false, 'boolean')]).toEqual([
    ...['soon', '', 'false'],
  ]);
});

test('records are found by what they hold, however names are written', () => {
  const columns = [
    { key: 'name', label: 'Name' },
    { key: 'on', label: 'On', type: 'date' },
  ] as const;
  // The name is spelled with a letter that most people type as an apostrophe, and the second row
  // has no date.
  const rows = [{ name: 'Tuʻipulotu Sios', on: '2026-03-05' }, { name: 'Ana Kila' }];
  const found = (typed: string) => findRows(rows, columns, typed).length;
  // The date is found as it is displayed, not as it is stored. "ana " meets the blank inside "Ana
  // Kila", while "sios " finds nothing, although a date column follows. A lone blank keeps both
  // rows.
  expect(["tu'ipulotu", 'ana ', 'sios ', '05/03/2026', ' '].map(found)).toEqual([1, 1, 0, 1, 2]);
  // A currency column gives the table a number even where the record holds text.
  expect(tableColumns([{ key: 'sum', label: 'Sum', type: 'currency' }])[0]?.value?.({ sum: '9.5' })).toBe(
    9.5,
  );
});

test('rows are found in whatever a loader answers', () => {
  const row = { a: 1 };
  // The list may be the answer itself, lie under data or data.rows, or under some other key.
  // Without a list the result is empty and not an error.
  const answers = [
    [row],
    { data: [row] },
    { data: { rows: [row] } },
    { more: 1, other: [row] },
    null,
    { total: 2 },
  ];
  expect(answers.map(answer => rowsOfAnswer(answer).length)).toEqual([1, 1, 1, 1, 0, 0]);
});

test('a file is called after its report and its days', () => {
  const range = { startDate: '2025-01-01', endDate: '2025-01-31' };
  expect(reportFileName('Bed Occupancy (Daily)', range, 'csv')).toBe(
    'bed-occupancy-daily_2025-01-01_2025-01-31.csv',
  );
  // An empty title becomes "report" and a missing end becomes "now", so the name has no gaps.
  expect(reportFileName('', { startDate: '2025-01-01' }, 'pdf')).toBe('report_2025-01-01_now.pdf');
});

test('paper: so many rows a page, everything from outside as text', () => {
  const rows = (count: number) => Array.from({ length: count }, (_, at) => at);
  // No row is lost between pages: 31 + 30 and 19 + 22 + 20 both make 61. No rows still give one
  // empty page.
  expect(pagesOfRows(rows(61), false).map(page => page.length)).toEqual([31, 30]);
  expect(pagesOfRows(rows(61), true).map(page => page.length)).toEqual([19, 22, 20]);
  expect(pagesOfRows([], false)).toEqual([[]]);
  const html = reportPaper({
    title: 'Waits',
    facility: 'A & B',
    dateRange: { startDate: '2026-03-01', endDate: '2026-03-02' },
    columns: [{ key: 'name', label: 'Name' }],
    rows: [{ name: '<img src=x onerror=alert(1)>' }],
  });
  expect(html).toContain('A &amp; B');
  // The "<" right after "record" proves the singular, since "1 records" would not match.
  expect(html).toContain('Period: 01/03/2026 – 02/03/2026 · 1 record<');
  expect(html).not.toContain('<img');
});

test('a long page of a national form goes on under its name', () => {
  const page = Array.from({ length: 65 }, (_, at) => ({ Case: at }));
  const html = governmentFormPaper({
    title: 'SURV3',
    facility: 'Harbour',
    dateRange: {},
    pageLabels: ['Cases'],
    pages: [page, null],
  });
  // The 65 cases spread over three sheets: each carries the label, and the last two are marked as
  // continued. The column is named "Case", so it does not add to the count.
  expect(html.match(/Cases/g)).toHaveLength(3);
  expect(html.match(/\(continued\)/g)).toHaveLength(2);
  // The second page has no label of its own and is called by its number; its null answer prints a
  // notice instead of a table.
  expect(html).toContain('Page 2');
  expect(html).toContain('No data for this page');
});
