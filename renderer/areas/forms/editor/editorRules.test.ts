/*
 * Checks the plain rules behind the editor without drawing anything: when a discharge starts to
 * wait for a form, how a review words its changes, and what formulas, limits, comparisons and the
 * preview make of their input. The cases hand small drafts and fields straight to the functions,
 * so a failure points to a rule and not to the screen.
 */
import { expect, test } from 'vitest';
import { compareDrafts } from '../services/draftChanges';
import type { FormBuilderMeta } from '../services/formBuilding';
import type { FormField } from '../services/formDefinition';
import type { FormDraft, FormPlacement } from '../services/formPlaces';
import { differencesOf } from './preview/previewRules';
import { changeLines, newlyAwaited } from './publish/reviewRules';
import { withLimits } from './settings/FieldSettings';
import { formulaStatus } from './settings/FormulaEditor';
import { comparisonsFor } from './settings/RuleEditor';

/**
 * Cast because only the touchpoints are filled in. A rule that begins to read another part of the
 * meta needs it added here.
 */
const meta = {
  touchpoints: [
    { code: 'ipd.discharge', label: 'Discharge', defaultRoles: ['Nurse', 'Head Nurse'] },
    { code: 'opd.consultation', label: 'OPD consultation', defaultRoles: ['Doctor'] },
  ],
} as unknown as FormBuilderMeta;

/**
 * A required place, filled once per encounter. What is passed as more comes last and wins, so a
 * case names only what sets it apart.
 */
const required = (touchpoint: string, more: Partial<FormPlacement> = {}): FormPlacement => ({
  touchpoint,
  requirement: 'required',
  frequency: 'once_per_encounter',
  ...more,
});

// Each row holds the name, the places of the draft, the live places, and whether a discharge newly
// waits. A place without departmentIds stands for all departments, so going from ['a'] to none
// widens the demand and gives true, while the other way round gives false.
test.each<[string, FormPlacement[], FormPlacement[], boolean]>([
  ['newly required', [required('ipd.discharge')], [], true],
  ['required before', [required('ipd.discharge')], [required('ipd.discharge')], false],
  [
    'required from more departments than before',
    [required('ipd.discharge')],
    [required('ipd.discharge', { departmentIds: ['a'] })],
    true,
  ],
  [
    'required from fewer departments than before',
    [required('ipd.discharge', { departmentIds: ['a'] })],
    [required('ipd.discharge')],
    false,
  ],
  [
    'required for more patients than before',
    [required('ipd.discharge')],
    [required('ipd.discharge', { audience: { pregnant: true } })],
    true,
  ],
  [
    'required before, but suspended',
    [required('ipd.discharge')],
    [required('ipd.discharge', { suspendedReason: 'closed' })],
    true,
  ],
  [
    'required once per patient before, and now at each visit',
    [required('ipd.discharge')],
    [required('ipd.discharge', { frequency: 'once_per_patient' })],
    true,
  ],
  ['once a day', [required('ipd.discharge', { frequency: 'once_per_day' })], [], false],
  ['at a place that no discharge looks at', [required('opd.consultation')], [], false],
])('a discharge waits for a form that is %s: %j', (_, placements, live, waits) => {
  const awaited = newlyAwaited({ placements }, live, meta);
  // The roles come from the touchpoint's defaultRoles, as the places in the table name none of
  // their own. A row that does not wait must give undefined, not an empty result.
  expect(awaited).toEqual(waits ? { places: 'Discharge', fillers: 'Nurses and head nurses' } : undefined);
});

test('the review names what changes, and what it does to earlier totals', () => {
  // The code stays “pain” in both drafts, which makes the new label a change of wording and not
  // one field removed and another added.
  const field = (label: string): FormField => ({ code: 'pain', label, type: 'radio', section: 's' });
  const live: FormDraft = { sections: [{ key: 's', title: 'Now' }], fields: [field('Pain')], placements: [] };
  const draft: FormDraft = {
    ...live,
    sections: [{ key: 's', title: 'At rest' }],
    fields: [field('Pain at rest')],
    placements: [{ touchpoint: 'department.workspace', departmentIds: ['d'], workspaceTab: 'risk' }],
    restrictedToDepartment: true,
  };
  // The map says that the total “Score” is built on “pain”. That is why the first line, which is
  // about this field, carries a note on earlier totals.
  const lines = changeLines(compareDrafts(live, draft), () => 'Workspace', new Map([['pain', ['Score']]]));
  expect(lines.map(({ text }) => text)).toEqual([
    'Changed “Pain at rest”: wording',
    'Section “Now” renamed to “At rest”',
    'Now appears at Workspace (selected departments) · Details & Risk',
    'Who reads the entries: everyone the form is for → the department only (earlier entries move inside the department too)',
  ]);
  expect(lines[0]!.note).toContain("totals of earlier versions can't be compared");
});

test('a formula says what it comes to, or where it is wrong', () => {
  // Only weight is on the form, so a formula that names height is wrong before any answer is
  // looked at.
  const codes = new Set(['weight']);
  expect(formulaStatus('weight / height', codes)).toMatchObject({
    text: 'Not on this form: height',
    isWrong: true,
  });
  // 4 * 2 = 8.
  expect(formulaStatus('weight * 2', codes, { answers: { weight: 4 } }).text).toContain('answers: 8');
  // A birth date this far back keeps the age above 18 on whatever day the test runs.
  const born = { answers: {}, patientBirthDate: '1900-01-01' };
  expect(formulaStatus('age_years() > 18', codes, born).text).toContain('answers: true');
  // The quote is opened and never closed. Positions count from 1, so the message points at the
  // quote itself.
  expect(formulaStatus("'weight", codes).text).toMatch(/\(at character 1\)$/);
});

test('limits that are emptied go, with the whole record after the last one', () => {
  // An emptied box arrives as an empty text and takes its key away, leaving max alone. When no key
  // is left the result is undefined, not an empty object.
  expect(withLimits({ min: 1, max: 5 }, { min: '' })).toEqual({ max: 5 });
  expect(withLimits({ min: 1 }, { min: '' })).toBeUndefined();
});

test('numbers are compared as such only where the level allows it', () => {
  const number: FormField = { code: 'n', label: 'N', type: 'number' };
  expect(comparisonsFor(number, true)).toContain('between');
  // Without the level's leave a number keeps equality and the two checks for being filled, and
  // loses those that need an order, such as between.
  expect(comparisonsFor(number, false)).toEqual(['equals', 'not_equals', 'is_truthy', 'is_falsy']);
  // With no field to go by, even a level that allows everything leaves only the two checks that
  // need no value.
  expect(comparisonsFor(undefined, true)).toEqual(['is_truthy', 'is_falsy']);
});

test('an answer that neither side has is no difference', () => {
  // The total is null on the server and absent on this screen, which counts as equal. The bmi is
  // 20 there and 21 here, so it is the one line reported.
  const check = { issues: [], computed: { total: null, bmi: 20 }, bands: { total: null } };
  const here = { answers: {}, computed: { bmi: 21 }, bands: {} };
  expect(differencesOf(check, here, [{ code: 'bmi', label: 'BMI', type: 'calculated' }])).toEqual([
    'BMI: server 20, this screen 21',
  ]);
});
