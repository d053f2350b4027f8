/*
 * Fetches what a department sees of its forms and turns loosely typed server answers into typed
 * rows. The record readers at the top describe those rows, and the exported types are derived from
 * them, so a field added to a reader shows up in its type too. The service methods take the answer
 * apart, pass its rows through a reader and return them beside the values that hold for the whole
 * answer. Changing a switch and exporting go straight to departmentWorkspaceService.
 */
import { readDepartment } from '#areas/departments/services/departmentCalls';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { expectRecord, type Fields, inside, listOf } from '#core/kit/answers';
import { code, flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** One of the facility's forms at one place, as it is used in a department. */
const formSwitch = recordReader('form', {
  customFormId: reference('customFormId'),
  formName: text('formName'),
  touchpoint: text('touchpoint'),
  touchpointLabel: text('touchpointLabel', 'touchpoint'),
  workspaceTab: text('workspaceTab'),
  requirement: text('requirement'),
  enabled: flag('enabled'),
  /** The department may decide it. */
  switchable: flag('switchable'),
  /** Why the facility decides it. */
  why: text('why'),
  changedByName: text('changedByName'),
});
export type DepartmentFormSwitch = RecordBy<typeof formSwitch>;

const breakdown = recordReader('question', {
  label: text('label'),
  answers: many(recordReader('answer', { label: text('label'), count: number('count') }), 'answers'),
});

const reported = recordReader('form', {
  formCode: text('formCode'),
  name: text('name'),
  /** Its entries are kept inside the department. */
  restricted: flag('restricted'),
  entries: number('entries'),
  patients: number('patients'),
  signedPct: number('signedPct'),
  byMonth: many(recordReader('month', { month: text('month'), entries: number('entries') }), 'byMonth'),
  breakdowns: many(breakdown, 'breakdowns'),
});
export type ReportedForm = RecordBy<typeof reported>;

/**
 * Used as a plain function on one row in `missingForms`, whereas the other row readers are applied
 * through `list` or `many`.
 */
const missing = recordReader('patient', {
  enrolmentId: reference('enrolmentId'),
  patientName: text('patientName'),
  hospitalNumber: text('hospitalNumber', 'mrn'),
  status: code('status'),
  enrolledAt: text('enrolledAt'),
  // A field reader is just a function of the row, so this one can be written by hand. It reduces
  // each form to its name: a form with only formName "Skin check" becomes "Skin check".
  missing: (row: Fields) => listOf<Fields>(row.missing).map(form => text('name', 'formName')(form)),
});
export type EnrolmentWithMissingForms = RecordBy<typeof missing>;

interface Days {
  from: string;
  to: string;
}

/** What a department sees of the forms that are filled in it. */
export const departmentFormsService = {
  missingForms: async (departmentId: string, signal?: AbortSignal) => {
    // Only the patients are reshaped; whatever else the answer holds is passed on as it came.
    const { patients, ...summary } = await departmentWorkspaceService.missingForms(departmentId, signal);
    return { ...summary, patients: patients.map(missing) };
  },
  switches: async (departmentId: string, signal?: AbortSignal) => {
    const answer = expectRecord(await readDepartment('formSwitches', [departmentId], undefined, signal));
    // `canSwitch` belongs to the answer as a whole, while `switchable` is read for each form.
    return { forms: formSwitch.list(answer), canSwitch: flag('canSwitch')(answer) };
  },
  setSwitch: departmentWorkspaceService.setFormSwitch,
  report: async (departmentId: string, days: Days, signal?: AbortSignal) => {
    const answer = expectRecord(await readDepartment('formReports', [departmentId], { ...days }, signal));
    const totals = inside(answer.totals);
    // With `||` an empty day also falls back to the one asked for. Missing entries count as 0, but
    // a missing signedPct is not turned into 0, which would read as "none signed".
    return {
      from: text('from')(inside(answer.period)) || days.from,
      to: text('to')(inside(answer.period)) || days.to,
      entries: number('entries')(totals) ?? 0,
      signedPct: number('signedPct')(totals),
      forms: reported.list(answer),
    };
  },
  exportCsv: departmentWorkspaceService.formExportCsv,
};
