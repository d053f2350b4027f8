import { expect, test } from 'vitest';
import { saidOf } from './clinicalMasterData';

test.each([
  ['Asthma since childhood', 'asthma', false],
  ['No malaria, pneumonia or asthma', 'asthma', true],
  ['Fever. No cough, asthma', 'asthma', true],
  ['No fever but asthma', 'asthma', false],
  ['Malaria ruled out', 'malaria', true],
  ['Mother has hypertension', 'hypertension', true],
  ['Mother well. Hypertension', 'hypertension', false],
])('"%s": is %s denied? %s', (text, word, negated) => {
  expect(saidOf(text, text.toLowerCase().indexOf(word), word.length).negated).toBe(negated);
});

test('what is only suspected is said to be', () => {
  expect(saidOf('?pneumonia', 1, 9)).toEqual({ negated: false, certainty: 'suspected' });
});
