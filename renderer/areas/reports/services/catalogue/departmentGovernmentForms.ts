/*
 * Ties department reports to the national forms behind them and cuts a form's answer into the
 * pages of that form. Each binding holds a fetcher, and where the form has several pages also
 * `govPages`, which is given the fetched answer and returns one entry for each page. In `several`,
 * labels and pages come from the same object in the same order, so they cannot drift apart. One
 * form can stand behind two reports with different pages, as the A&E one does.
 */
import { type Fields, inside, isRecord } from '#core/kit/answers';
import { governmentReportsService as returns } from '../governmentReportsService';
import type { GovernmentFormBinding } from './reportDefinition';

/**
 * The first name that holds a list wins, even an empty one. Entries that are no records are
 * dropped, and no list at all gives an empty one, so callers can map over the result without a
 * check.
 */
const listIn = (data: Fields, ...names: string[]): Fields[] =>
  (names.map(name => data[name]).find(Array.isArray) ?? []).filter(isRecord);

/** The rows of a list under the headings of its page. */
const rowsOf = (rows: readonly Fields[], headings: Readonly<Record<string, string>>): Fields[] =>
  rows.map(row =>
    Object.fromEntries(Object.entries(headings).map(([heading, field]) => [heading, row[field] ?? 0])),
  );

/** The dental return: attendances, conditions, ages and procedures. */
export function dentalGovernmentPages(answer: unknown): Fields[][] {
  const data = inside(answer);
  // The totals may stand under either name; `visitSummary` is looked at only when `totals` is no
  // record.
  const totals = isRecord(data.totals) ? data.totals : inside(data.visitSummary);
  // Heading on the page, then the field of the totals that fills it. A field that is missing or
  // null is shown as 0.
  const indicators = {
    'Total attendances': 'totalVisits',
    'Patients seen': 'uniquePatients',
    'New patients registered': 'newVisits',
    'Return attendances': 'followUpVisits',
  };
  // The order must be that of `pageLabels` in the 'dental-procedures' entry: summary, conditions,
  // age groups, procedures. That entry also states the number of pages by hand, so a page added
  // here needs both changed there.
  return [
    Object.entries(indicators).map(([Indicator, field]) => ({ Indicator, Value: totals[field] ?? 0 })),
    rowsOf(listIn(data, 'byDiagnosisCategory'), { Condition: 'category', Cases: 'cases' }),
    rowsOf(listIn(data, 'byAgeGroup'), {
      'Age group': 'ageGroup',
      Male: 'male',
      Female: 'female',
      Other: 'other',
      Total: 'total',
    }),
    rowsOf(listIn(data, 'procedures'), {
      Procedure: 'procedure',
      Completed: 'completed',
      Planned: 'planned',
    }),
  ];
}

/** What the returns call a line without a name of its own. */
const named = (row: Fields, list: string): Fields => {
  // The first key of a row is taken for its label, so this depends on the order in which the
  // answer lists its fields: `{ category: '', cases: 3 }` becomes "Not Recorded" with 3 cases.
  const [label] = Object.keys(row);
  // Only an empty text or null counts as nameless. A label of 0 or false is kept, and a row
  // without any fields passes through unchanged.
  const isNameless = label !== undefined && (row[label] === '' || row[label] === null);
  // The row is copied with the new label in its old place, so the fetched answer itself is not
  // altered.
  return isNameless ? { ...row, [label]: list === 'triageCategories' ? 'Not Triaged' : 'Not Recorded' } : row;
};

/** Which lists of the answer stand on each page: one as it is, several each under its name. */
const pagesOf =
  (...pages: readonly Readonly<Record<string, string>>[]) =>
  (answer: unknown): unknown[] =>
    pages.map(lists => {
      // A list without rows contributes nothing, not even its title, so the number of lists shown
      // can be smaller than the number configured for the page.
      const shown = Object.entries(lists).flatMap(([title, name]) => {
        // Some services send a single line by itself.
        const found = inside(answer)[name];
        const rows = isRecord(found) ? [found] : listIn(inside(answer), name);
        return rows.length > 0 ? [[title, rows.map(row => named(row, name))] as const] : [];
      });
      // The shape depends on what was filled, not on what was configured. If only 'Given' of the
      // page 'Transfusions' has rows, the page is that bare list; with 'Crossmatch' too it is an
      // object of both by title, and with neither an empty object.
      return shown.length === 1 ? shown[0]![1] : Object.fromEntries(shown);
    });

/**
 * A form of a single page. It sets no `govPages`, so the binding leaves the fetched answer
 * undivided.
 */
const one = (
  id: string,
  title: string,
  label: string,
  fetcher: GovernmentFormBinding['fetcher'],
): GovernmentFormBinding => ({ id, title, pages: 1, pageLabels: [label], fetcher });

/** A form whose pages are lists of its answer, by the label of each page. */
const several = (
  id: string,
  title: string,
  fetcher: GovernmentFormBinding['fetcher'],
  pages: Readonly<Record<string, Readonly<Record<string, string>>>>,
): GovernmentFormBinding => ({
  id,
  title,
  fetcher,
  pages: Object.keys(pages).length,
  pageLabels: Object.keys(pages),
  govPages: pagesOf(...Object.values(pages)),
});

/**
 * Both surgery reports share this one object, so a change to it shows in both.
 */
const surgery = one(
  'surgery-audit-stats',
  'Surgery Audit Statistics',
  'Surgery Audit',
  returns.getSurgeryAuditStats,
);

/** Which national form stands behind the report of a department, by the report's id. */
export const DEPARTMENT_GOVERNMENT_FORMS: Readonly<Record<string, GovernmentFormBinding>> = {
  'ed-stats': several('ae-monthly', 'A&E Monthly Report', returns.getAEMonthlyStats, {
    'Triage Summary': { Triage: 'triageCategories' },
    Diagnoses: { Diagnoses: 'topDiagnoses' },
    Procedures: { Procedures: 'procedures' },
  }),
  'ed-wait-analysis': several('ae-monthly', 'A&E Monthly Report', returns.getAEMonthlyStats, {
    'Daily Attendance': { Attendance: 'dailyAttendance' },
    'Triage Categories': { Triage: 'triageCategories' },
    Disposition: { Disposition: 'disposition' },
  }),
  'surgery-utilisation': surgery,
  'surgery-outcomes': surgery,
  'blood-transfusions': several(
    'blood-transfusion-monthly',
    'Blood Transfusion Monthly',
    returns.getBloodTransfusionMonthly,
    {
      Collections: { Collected: 'collection', Screening: 'screening' },
      Transfusions: { Given: 'usage', Crossmatch: 'crossmatch' },
    },
  ),
  'maternity-delivery': one(
    'maternal-indicators',
    'Maternal Indicators',
    'Maternal Indicators',
    returns.getMaternalIndicators,
  ),
  'eye-procedures': one(
    'ophthalmology-quarterly',
    'Ophthalmology Quarterly',
    'Quarterly Summary',
    returns.getOphthalmologyQuarterly,
  ),
  'physio-sessions': one(
    'physio-monthly-stats',
    'Physiotherapy Monthly Stats',
    'Physio Monthly',
    returns.getPhysioMonthlyStats,
  ),
  'dental-procedures': {
    id: 'dental-monthly-stats',
    title: 'Dental Monthly Stats',
    pages: 4,
    pageLabels: ['Summary', 'Conditions', 'Age Groups', 'Procedures'],
    fetcher: returns.getDentalMonthlyStats,
    govPages: dentalGovernmentPages,
  },
  'oncology-registry': several('cancer-report', 'Cancer Report', returns.getCancerReport, {
    'New Registrations': { Sites: 'bySiteGroup', Ages: 'byAgeGender' },
    'Treatment Summary': { Treatment: 'byTreatment', Diagnoses: 'topDiagnoses' },
  }),
  'sti-report': several('surv3-gov', 'SURV3 Report', returns.getSurv3Gov, {
    'Event Summary': { Syndromes: 'bySyndrome' },
    'Case Details': { Ages: 'byAgeGroup', Treatment: 'byTreatment', Diagnoses: 'topDiagnoses' },
  }),
};
