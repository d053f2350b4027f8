/*
 * Checks how cohort criteria are worded, tidied, refused and compared. Most cases start from the
 * defaults of `newCriterion` and change only the fields in question, so a change to those defaults
 * shows up in the expected labels here. The last test sends a definition through JSON and back, as
 * a server would, and expects it to be recognised.
 */
import { expect, test } from 'vitest';
import {
  type CohortDefinition,
  type Criterion,
  type CriterionType,
  criterionLabel,
  definitionProblems,
  isSameDefinition,
  newCriterion,
  normaliseDefinition,
  readDefinition,
} from './cohortCriteria';

/**
 * The fields go last and win over the defaults. The cast lets a test leave a criterion incomplete,
 * as a half-filled form does.
 */
const with_ = (type: CriterionType, fields: object = {}) =>
  ({ ...newCriterion(type), ...fields }) as Criterion;
const define = (inclusion: Criterion[], exclusion: Criterion[] = []): CohortDefinition => ({
  inclusionLogic: 'all',
  inclusion,
  exclusion,
});

test.each([
  [with_('age', { min: 30, max: 70 }), 'Age 30 to 70'],
  [with_('age'), 'Age 18 or over'],
  [with_('age', { min: null, max: 5 }), 'Age 5 or under'],
  [with_('lab'), 'HbA1c greater than 7 % in the last 6 months'],
  [
    with_('lab', { operator: 'between', value: 5, value2: 7 }),
    'HbA1c between 5 and 7 % in the last 6 months',
  ],
  [with_('vital', { withinMonths: null }), 'Systolic blood pressure at least 140 mmHg'],
  [with_('medication', { terms: ['metformin'], codes: ['A10'] }), 'Currently prescribed metformin or A10'],
  [
    with_('diagnosis', {
      codes: [{ system: 'icd10', code: 'E11', includeChildren: true }],
      activeOnly: true,
    }),
    'Diagnosis ICD 10 E11 (all subcodes), active',
  ],
  [with_('encounter'), 'Visit in the last 12 months'],
  [with_('other_trial', { interventionalOnly: false }), 'Enrolled in another trial'],
  [with_('manual'), '(write the question to confirm)'],
])('a criterion reads as people say it: %j', (criterion, label) => {
  // The two open ends of an age, for example, read "18 or over" when `max` is null and "5 or
  // under" when `min` is.
  expect(criterionLabel(criterion)).toBe(label);
});

test('what is sent has no empty codes, no time limit of 0 and no left-over upper value', () => {
  // The first code has to lose its space and become "E11"; the second is blank and has to go.
  const codes = ['e11 ', ' '].map(code => ({ system: 'icd10', code, includeChildren: false }));
  const sent = normaliseDefinition(
    define([
      with_('diagnosis', { codes, withinMonths: 0 }),
      with_('lab', { value2: 9 }),
      with_('encounter', { department: '' }),
    ]),
  );
  const [diagnosis, lab, encounter] = sent.inclusion;
  // The label is made after the tidying, so it mentions neither the blank code nor a limit of 0
  // months.
  expect(diagnosis).toMatchObject({
    codes: [{ code: 'E11' }],
    withinMonths: null,
    label: 'Diagnosis ICD 10 E11',
  });
  // The operator is still "greater than", so the 9 has no meaning and must not be sent.
  expect(lab).not.toHaveProperty('value2');
  expect(encounter).not.toHaveProperty('department');
});

test.each<[string, Criterion[], Criterion[], RegExp]>([
  ['questions alone', [with_('manual', { question: 'Able to walk' })], [], /^Add at least one inclusion/],
  ['exclusions alone', [], [with_('pregnancy')], /^Add at least one inclusion/],
  ['no code', [with_('diagnosis')], [], /add a diagnosis code/],
  ['no medicine', [with_('age')], [with_('medication')], /medicine name or code/],
  ['no upper value', [with_('lab', { operator: 'between' })], [], /give the upper value/],
  ['no test', [with_('lab', { code: '' })], [], /choose a test/],
  ['no value', [with_('vital', { value: null })], [], /give the value/],
  ['no sex', [with_('sex', { values: [] })], [], /at least one choice/],
  ['no age', [with_('age', { min: null })], [], /minimum or maximum/],
  [
    'ages the wrong way round',
    [with_('age')],
    [with_('age', { min: 80, max: 18 })],
    /^Age 80 to 18: the upper/,
  ],
  [
    'values the wrong way round',
    [with_('lab', { operator: 'between', value: 7, value2: 5 })],
    [],
    /the upper/,
  ],
])('a definition that cannot work is kept back: %s', (_, inclusion, exclusion, problem) => {
  // Only the first problem is compared, and a missing inclusion comes before those of single
  // criteria.
  expect(definitionProblems(define(inclusion, exclusion))[0]).toMatch(problem);
});

test('the approved criteria are known again after a trip to the server, and no others', () => {
  const definition = define([with_('age'), with_('lab')], [with_('pregnancy')]);
  // Normalised first, as that is the form in which a definition is sent; `back` therefore carries
  // labels that `definition` lacks.
  const back = readDefinition(JSON.parse(JSON.stringify(normaliseDefinition(definition))));
  expect(isSameDefinition(definition, back)).toBe(true);
  // Dropping the exclusion changes who is found, so it has to count as another definition.
  expect(isSameDefinition({ ...definition, exclusion: [] }, back)).toBe(false);
});
