/*
 * Lays findings over one fixed death record and checks which of the three compared rows, cause,
 * code and manner in that order, count as changed.
 */
import { expect, test } from 'vitest';
import { postmortemOf } from '../../services/postmortem';
import { compareAutopsyWithDeathRecord } from './compareAutopsy';

const RECORD = {
  causeOfDeath: 'Sepsis → Pneumonia | Contributing: Diabetes',
  causeOfDeathIcdCode: 'A41.9',
  mannerOfDeath: 'Natural',
};

// In the second case the cause does not match and no code was given, so the new code is empty and
// differs from 'A41.9'.
test.each([
  [
    'the same cause confirms the whole chain, and without a code also the code',
    { primaryCauseOfDeath: 'Sepsis ' },
    [false, false, false],
  ],
  ['another case of letters is another text', { primaryCauseOfDeath: 'sepsis' }, [true, true, false]],
  [
    'an empty manner keeps that of the record',
    { primaryCauseOfDeath: 'Embolism', primaryCauseIcdCode: 'I26.9', mannerOfDeath: '' },
    [true, true, false],
  ],
])('%s', (_, findings, changed) => {
  const found = postmortemOf({ _id: 'c', deathRecord: RECORD, ...findings });
  expect(compareAutopsyWithDeathRecord(found).map(({ isChanged }) => isChanged)).toEqual(changed);
});
