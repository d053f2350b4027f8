/*
 * Checks that a save which waited notices findings changed meanwhile, and is not held up by
 * differences without meaning. Facts are taken from the case as it was known and compared with the
 * case as it is now.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { compareDecision } from '#core/offline/decidedOn';
import { postmortemOf } from '../../services/postmortem';
import { examinationOf } from './examinationForm';
import { factsOf } from './saveExamination';

const CHAIN = [{ cause: 'Embolism', interval: '2 days' }];
const caseWith = (findings: Fields) => ({ _id: 'c1', findings });

const changedSince = (known: Fields, now: Fields) => {
  // Only findings is named, so facts about the other parts are not made and cannot influence the
  // result.
  const facts = factsOf(examinationOf(postmortemOf(caseWith(known))), ['findings']);
  return compareDecision({ read: '/c1', facts }, caseWith(now)).changed;
};

test.each([
  ['a list that was absent', {}, { causeChain: CHAIN }, 'Embolism, 2 days (before: none)'],
  [
    'another entry in a list as long as before',
    { causeChain: CHAIN },
    { causeChain: [{ cause: 'Sepsis', interval: '2 days' }] },
    'Sepsis, 2 days (before: Embolism, 2 days)',
  ],
])('a save that waited does not write over what was found since: %s', (_, known, now, words) => {
  expect(changedSince(known, now)).toContain(words);
});

test.each([
  [
    'the server gives entries a name and another order',
    [{ interval: '2 days', _id: 'x', cause: 'Embolism' }],
  ],
  ['nothing has changed', CHAIN],
])('a save that waited is sent: %s', (_, causeChain) => {
  expect(changedSince({ causeChain: CHAIN }, { causeChain })).toBe('');
  // An emptied list and an absent one must count as the same.
  expect(changedSince({ contributingConditions: [] }, {})).toBe('');
});
