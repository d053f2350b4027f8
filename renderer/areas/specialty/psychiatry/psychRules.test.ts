import { expect, test } from 'vitest';
import {
  changeText,
  checkRisk,
  isReviewLate,
  newRiskForm,
  riskBody,
  speaksOfSelfHarm,
  totalOf,
} from './psychRules';

test('a new assessment holds no risk that nobody judged', () => {
  const form = newRiskForm();
  expect(Object.keys(checkRisk(form)).sort()).toEqual(['riskToOthers', 'riskToSelf', 'selfNeglect']);
  const judged = {
    ...form,
    riskToSelf: 'high',
    riskToOthers: 'none',
    selfNeglect: 'none',
    actionsTaken: ' ',
  };
  expect(checkRisk(judged)).toEqual({});
  expect(checkRisk({ ...judged, riskToSelf: 'none', suicidalIdeation: true })).toHaveProperty('riskToSelf');
  expect(riskBody(judged)).not.toHaveProperty('actionsTaken');
});

test('question 9 alone is enough, whatever the total', () => {
  const answers = [0, 0, 0, 0, 0, 0, 0, 0, 1];
  expect(speaksOfSelfHarm('phq9', answers)).toBe(true);
  expect(speaksOfSelfHarm('phq9', [3, 3])).toBe(false);
  expect(totalOf([undefined, 2, 3])).toBe(5);
});

test.each([
  [25, '−25%'],
  [-10, '+10%'],
  [0, '+0%'],
])('a change of %i reads %s', (percent, text) => {
  expect(changeText(percent)).toBe(text);
});

test('a review is late once its day is over', () => {
  expect(isReviewLate('2026-12-29', '2026-12-30')).toBe(true);
  expect(isReviewLate('2026-12-30', '2026-12-30')).toBe(false);
  expect(isReviewLate('', '2026-12-30')).toBe(false);
});
