/*
 * Checks the catalogue as data, together with the functions that sort and filter it, and compares
 * its returns with the separate list of government forms. The last two tests put small answers
 * through the page builders of national forms, to fix what each tab gets when parts are absent. No
 * report is loaded from a server here.
 */
import { expect, test } from 'vitest';
import { GOVERNMENT_REPORT_FORMS } from '../returns/governmentForms';
import {
  dentalGovernmentPages,
  filterReportCatalogue,
  normalizeReportDepartment,
  REPORT_CATALOGUE,
  REPORT_DEPARTMENTS,
  reportOf,
} from './reportCatalogue';

// Plain objects inherit a `constructor`, so a lookup that did not ask for own keys would find a
// function for that name. Blank names become ''.
test.each([
  ['Emergency Department', 'emergency'],
  ['General Surgery', 'surgery'],
  ['Obs & Gynae', 'maternity'],
  ['eye clinic', 'ophthalmology'],
  ['Outpatient', 'outpatient'],
  ['e', 'emergency'],
  ['s', 'surgery'],
  ['constructor', 'constructor'],
  ['  ', ''],
])('the department "%s" is of the kind "%s"', (name, kind) => {
  expect(normalizeReportDepartment(name)).toBe(kind);
});

test('each report stands there once, under a department that exists', () => {
  const ids = REPORT_CATALOGUE.map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
  // A fixed count: whoever adds or removes a report has to change it too.
  expect(ids).toHaveLength(93);
  // A departmental report without `dept` is caught as well, because `in` then looks for a key
  // called 'undefined'.
  const wrong = REPORT_CATALOGUE.filter(
    ({ cat, dept }) => (cat === 'dept' || dept) && !(dept! in REPORT_DEPARTMENTS),
  );
  expect(wrong).toEqual([]);
});

test('the returns are called the same wherever they are listed', () => {
  const returns = REPORT_CATALOGUE.filter(({ cat }) => cat === 'compliance');
  // Both sides are sorted, so ids and titles must agree but the order of the two lists may differ.
  expect(returns.map(({ id, title }) => [id, title]).sort()).toEqual(
    GOVERNMENT_REPORT_FORMS.map(({ id, label }) => [id, label]).sort(),
  );
});

test('a facility is offered what its departments, country and features allow', () => {
  const ids = (offer?: Parameters<typeof filterReportCatalogue>[0]) =>
    filterReportCatalogue(offer).map(({ id }) => id);
  expect(ids()).toHaveLength(REPORT_CATALOGUE.length);
  // An empty set says that the facility runs no departments, while a missing set holds nothing
  // back. A return that belongs to a department, like `ae-monthly`, goes with it;
  // `malaria-monthly` stays.
  const none = ids({ deptSet: new Set() });
  expect(none).toContain('daily-census');
  expect(none).toContain('malaria-monthly');
  expect(none).not.toContain('ed-stats');
  expect(none).not.toContain('ae-monthly');
  const [first] = REPORT_CATALOGUE;
  // One report bound to both a country and a feature. The first two calls each violate one
  // condition; the last knows neither, so the report is offered.
  const limited = [{ ...first!, country: 'WS', feature: 'maps' }];
  expect(filterReportCatalogue({ country: 'PG' }, limited)).toEqual([]);
  expect(filterReportCatalogue({ features: new Set() }, limited)).toEqual([]);
  expect(filterReportCatalogue({}, limited)).toEqual(limited);
});

test('the dental form has its four pages, whatever came', () => {
  // Without an answer the summary still has its four lines, and the other three pages are empty
  // lists.
  expect(dentalGovernmentPages(null).map(page => page.length)).toEqual([4, 0, 0, 0]);
  const [summary, conditions] = dentalGovernmentPages({
    visitSummary: { totalVisits: 7 },
    byDiagnosisCategory: [{ category: 'Caries', cases: 2 }],
  });
  expect(summary?.[0]).toEqual({ Indicator: 'Total attendances', Value: 7 });
  expect(conditions).toEqual([{ Condition: 'Caries', Cases: 2 }]);
});

test('each tab of a national form has lists of its own', () => {
  const form = reportOf('ed-wait-analysis')?.governmentForm;
  // The middle tab finds nothing in this answer and gets `{}`, and an empty `to` is written as
  // 'Not Recorded'.
  const pages = form?.govPages?.({ dailyAttendance: [{ date: 1 }], disposition: [{ to: '', count: 2 }] });
  expect(pages).toEqual([[{ date: 1 }], {}, [{ to: 'Not Recorded', count: 2 }]]);
  const blood = reportOf('blood-transfusions')?.governmentForm;
  // `screening` is a single record and becomes a list of one; the empty list of `crossmatch`
  // becomes `{}`.
  const single = { screening: { screened: 9, reactive: 1 }, crossmatch: [] };
  expect(blood?.govPages?.(single)).toEqual([[{ screened: 9, reactive: 1 }], {}]);
});
