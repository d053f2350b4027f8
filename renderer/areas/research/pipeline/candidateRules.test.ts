/*
 * Checks the rules that decide whether a candidate may be contacted, and what speaks against their
 * taking part or being enrolled. Each test builds a candidate with `candidateOf` from just the
 * fields that matter and compares the texts the rules return. The rules come from two modules: the
 * wording for lists and warnings from `candidateRules`, the weighing of answers and criteria from
 * `researchRules`.
 */
import { expect, test } from 'vitest';
import { candidateOf } from '../services/researchRecords';
import { againstEnrolling, againstTakingPart } from '../services/researchRules';
import { foundText, lineOf, noContactReason } from './candidateRules';

/**
 * Spread into a candidate to make them someone who declined research contact.
 */
const no = { contact: { status: 'no' } };

test.each([
  [{ stage: 'screening', ...no }, /not to be contacted/],
  [{ stage: 'contacted', ...no }, /not to be contacted/],
  [{ stage: 'enrolled', withdrawn: true }, /Withdrew/],
  [{ stage: 'screen_failed', screenFailReason: 'died' }, /died/],
  [{ stage: 'enrolled', deceased: true }, /died/],
  [{ stage: 'screen_failed', ...no }, /not to be contacted/],
  // The answer about other studies, given with the consent to this one.
  [{ stage: 'enrolled', ...no }, undefined],
  [{ stage: 'identified' }, undefined],
])('nobody is called who said no, withdrew or died: %j', (fields, reason) => {
  const found = noContactReason(candidateOf(fields));
  // A row without a pattern expects no reason at all, which `toMatch` could not express.
  if (reason) expect(found).toMatch(reason);
  else expect(found).toBeUndefined();
});

test('a list says first who is not to be called, then what is missing', () => {
  // One candidate with several things to say, so that each assertion takes away the strongest and
  // shows which comes next.
  const screened = { stage: 'screening', openQuestions: 2, referredByName: 'Ana Kila' };
  expect(lineOf(candidateOf({ ...screened, ...no }))).toBe('Asked not to be contacted');
  expect(lineOf(candidateOf(screened))).toBe('2 answers missing');
  expect(lineOf(candidateOf({ ...screened, openQuestions: 0 }))).toBe('Referred by Ana Kila');
});

test('"Yes" to an exclusion speaks against taking part, as "No" to an inclusion does', () => {
  // Questions 2 and 3 count against: a "No" to an inclusion and a "Yes" to an exclusion. Question
  // 5 has no answer yet and is left out.
  const asked = [
    { id: '1', question: 'Can walk', answer: true },
    { id: '2', question: 'Can read', answer: false },
    { id: '3', question: 'Breastfeeds', answer: true, excludes: true },
    { id: '4', question: 'Has a pacemaker', answer: false, excludes: true },
    { id: '5', question: 'Smokes', answer: null, excludes: true },
  ];
  expect(againstTakingPart(candidateOf({ questions: asked }))).toEqual([
    'Can read (No)',
    'Breastfeeds (Yes)',
  ]);
});

test('of criteria of which any is enough, one that fits or may fit outweighs the others', () => {
  // In an exclusion, `fits: false` means that the person is caught by it, so "Pregnant" counts
  // against them in all three cases below.
  const eligibility = (fits: boolean | null) => ({
    inclusionLogic: 'any',
    inclusion: [
      { id: '1', label: 'Age 18 to 80', fits: false, found: '0 y' },
      { id: '2', label: 'HbA1c', fits, found: '' },
    ],
    exclusion: [{ id: '3', label: 'Pregnant', fits: false, found: 'Pregnant' }],
  });
  const against = (fits: boolean | null) =>
    againstTakingPart(candidateOf({ eligibility: eligibility(fits) }));
  // One fitting criterion is enough under "any", so the failed age is not mentioned.
  expect(against(true)).toEqual(['Pregnant (Pregnant)']);
  expect(against(null)).toEqual(['Pregnant (Pregnant)']);
  // Now no inclusion can be met, so both are listed; an empty `found` reads as "none found".
  expect(against(false)).toEqual(['Age 18 to 80 (0 y)', 'HbA1c (none found)', 'Pregnant (Pregnant)']);
});

test('what the record can not tell keeps nobody from being called, and is asked about before they are enrolled', () => {
  const unknown = { id: '1', label: 'Creatinine above 200', fits: null, found: '' };
  // Something was found here, but in mmol/mol while the criterion speaks of %, so `fits` stays
  // null.
  const otherUnit = { id: '2', label: 'HbA1c above 8 %', fits: null, found: '65 mmol/mol' };
  const adult = { id: '3', label: 'Age 18 to 80', fits: true, found: '40 y' };
  const candidate = (inclusionLogic: string) =>
    candidateOf({ eligibility: { inclusionLogic, inclusion: [otherUnit, adult], exclusion: [unknown] } });
  expect(againstTakingPart(candidate('all'))).toEqual([]);
  // An open inclusion is "not confirmed", an open exclusion "not ruled out".
  expect(againstEnrolling(candidate('all'))).toEqual([
    'HbA1c above 8 % (not confirmed)',
    'Creatinine above 200 (not ruled out)',
  ]);
  // The fitting age settles the inclusions under "any", and only the exclusion stays open.
  expect(againstEnrolling(candidate('any'))).toEqual(['Creatinine above 200 (not ruled out)']);
});

test('what was found carries its day', () => {
  const finding = { _id: '', label: '', fits: true, isSince: true };
  expect(foundText({ ...finding, found: 'E11.9', at: '2019-02-14' })).toBe('E11.9 since 14 Feb 2019');
  expect(foundText({ ...finding, found: '', at: '' })).toBe('None found');
});
