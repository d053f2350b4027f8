import { expect, test } from 'vitest';
import { cycleProblems, EMPTY_RECORD } from './cycleRules';
import { changesTo } from './oncologyForms';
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

test('a tumour that is edited keeps what a colleague has entered meanwhile', () => {
  const opened = { _id: 't', stage: 'IIB', tnmT: '2', mdtDecision: '' };
  expect(changesTo(opened, { ...opened, stage: 'IIIA', tnmT: null, tnmN: undefined })).toEqual({
    stage: 'IIIA',
    tnmT: null,
  });
});
