import { expect, test } from 'vitest';
import {
  changedMeanwhile,
  cycleBody,
  cycleProblems,
  dayProblem,
  EMPTY_RECORD,
  holdsChange,
  weightQuestion,
} from './cycleRules';
import { changesTo } from './oncologyForms';
import { oncologyPatientOf } from './oncologyRecords';
import { findStageMismatch, formatTnm, toxicityLevel } from './oncologyWords';

test.each([
  [undefined, 'off'],
  [0, 'low'],
  [1, 'low'],
  ['2', 'moderate'],
  [3, 'high'],
  [5, 'critical'],
])('a side-effect of grade %s is %s', (grade, level) => expect(toxicityLevel(grade)).toBe(level));

test('a category of 0 is one', () => {
  expect(formatTnm({ tnmT: 2, tnmN: 0 })).toBe('T2 N0');
  expect(formatTnm({})).toBe('');
});

test.each([
  [
    'the discussion counts where the decision names none',
    { decision: 'Chemotherapy', discussion: 'Stage IV' },
    'IIB',
    'IV',
  ],
  ['letters alone make no difference', { decision: 'stage iiia' }, 'IIIC', undefined],
  ['III is not I', { decision: 'Stage III' }, 'I', 'III'],
  ['no stage is named', { decision: 'At this stage Is unclear, Stage 4' }, 'II', undefined],
  ['the record holds no roman stage', { decision: 'Stage II' }, 'T2N0', undefined],
])('%s', (_, note, stage, named) => expect(findStageMismatch(note, { stage })?.note).toBe(named));

test('a cycle is recorded only once somebody has judged its dose and each side-effect', () => {
  expect(cycleProblems(EMPTY_RECORD)).toEqual(['Choose the dose adjustment']);
  const judged = { ...EMPTY_RECORD, dose: 'none' };
  expect(cycleProblems(judged)).toEqual([]);
  const effect = { key: 1, term: 'nausea', grade: null, note: '' };
  expect(cycleProblems({ ...judged, effects: [effect] })).toEqual(['Choose each side-effect and its grade']);
  expect(cycleProblems({ ...judged, effects: [{ ...effect, term: 'other', grade: 2 }] })).toEqual([
    'Describe the other side-effect',
  ]);
});

test.each([
  ['2026-12-30', 'comes after it'],
  ['2026-12-31', 'on that day already'],
  ['2027-01-21', ''],
])('the next cycle on %s, with one open on 31 December', (day, said) => {
  const told = dayProblem([cycleIn({ status: 'scheduled' })], day);
  expect(told !== '').toBe(said !== '');
  expect(told).toContain(said);
});

test('a tumour that is edited keeps what a colleague has entered meanwhile', () => {
  const opened = { _id: 't', stage: 'IIB', tnmT: '2', mdtDecision: '' };
  expect(changesTo(opened, { ...opened, stage: 'IIIA', tnmT: null, tnmN: undefined })).toEqual({
    stage: 'IIIA',
    tnmT: null,
  });
});

const cycleIn = (fields: object) =>
  oncologyPatientOf({
    courses: [{ _id: 'p', cycles: [{ _id: 'c', cycleNumber: 3, scheduledDate: '2026-12-31', ...fields }] }],
  }).courses[0]!.cycles[0]!;

test.each([
  ['as it was known', { status: 'scheduled' }, ''],
  ['as it was known, sent as a moment', { status: 'delayed', scheduledDate: '2026-12-31T00:00:00.000Z' }, ''],
  ['given by a colleague', { status: 'given', givenDate: '2026-12-30' }, 'given on'],
  ['omitted by a colleague', { status: 'omitted' }, 'omitted'],
  ['moved by a colleague', { status: 'delayed', scheduledDate: '2027-01-14' }, 'moved'],
])('a cycle %s', (_, fields, said) => {
  const told = changedMeanwhile(cycleIn(fields), '2026-12-31');
  expect(told !== '').toBe(said !== '');
  expect(told).toContain(said);
});

test.each([
  [56, ''],
  [55.8, 'Weighs 55.8 kg, and 62 kg at cycle 3'],
  [70, 'Weighs 70 kg'],
  [undefined, ''],
])('the dose of a first cycle at 62 kg is asked about at %s kg', (kg, asked) => {
  const question = weightQuestion([cycleIn({}), cycleIn({ status: 'given', weightKg: 62 })], kg);
  expect(question !== '').toBe(asked !== '');
  expect(question).toContain(asked);
});

test('once a cycle was given at the new weight, nobody is asked about the old one', () => {
  const given = (weightKg: number) => cycleIn({ status: 'given', weightKg });
  expect(weightQuestion([given(62), given(55)], 55)).toBe('');
  // Little by little it is as much.
  expect(weightQuestion([given(62), given(59)], 55)).toContain('62 kg');
});

test('a cycle whose answer was lost is known by what was recorded', () => {
  const effects = [{ key: 1, term: 'nausea', grade: 2, note: '' }];
  const body = cycleBody({
    ...EMPTY_RECORD,
    givenDate: '2026-12-31',
    dose: 'reduced',
    weightKg: 62,
    effects,
  });
  expect(holdsChange(cycleIn(body), body)).toBe(true);
  expect(holdsChange(cycleIn({ ...body, doseModification: 'none' }), body)).toBe(false);
  expect(holdsChange(cycleIn({ ...body, toxicities: [] }), body)).toBe(false);
});
