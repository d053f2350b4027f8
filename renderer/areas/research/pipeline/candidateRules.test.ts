import { expect, test } from 'vitest';
import { candidateOf } from '../services/researchRecords';
import { foundText, lineOf, noContactReason, speaksAgainst } from './candidateRules';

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
  if (reason) expect(found).toMatch(reason);
  else expect(found).toBeUndefined();
});

test('a list says first who is not to be called, then what is missing', () => {
  const screened = { stage: 'screening', openQuestions: 2, referredByName: 'Ana Kila' };
  expect(lineOf(candidateOf({ ...screened, ...no }))).toBe('Asked not to be contacted');
  expect(lineOf(candidateOf(screened))).toBe('2 answers missing');
  expect(lineOf(candidateOf({ ...screened, openQuestions: 0 }))).toBe('Referred by Ana Kila');
});

test('"Yes" to an exclusion speaks against taking part, as "No" to an inclusion does', () => {
  const asked = [
    { id: '1', question: 'Can walk', answer: true },
    { id: '2', question: 'Can read', answer: false },
    { id: '3', question: 'Breastfeeds', answer: true, excludes: true },
    { id: '4', question: 'Has a pacemaker', answer: false, excludes: true },
    { id: '5', question: 'Smokes', answer: null, excludes: true },
  ];
  const { questions } = candidateOf({ questions: asked });
  expect(questions.filter(speaksAgainst).map(({ question }) => question)).toEqual([
    'Can read',
    'Breastfeeds',
  ]);
});

test('what was found carries its day', () => {
  const finding = { _id: '', label: '', fits: true, isSince: true };
  expect(foundText({ ...finding, found: 'E11.9', at: '2019-02-14' })).toBe('E11.9 since 14 Feb 2019');
  expect(foundText({ ...finding, found: '', at: '' })).toBe('None found');
});
