import { expect, test } from 'vitest';
import { judge, rangeIn, rangeText } from './resultJudgement';

test.each<[unknown, string, string | undefined]>([
  [5, '3.5 - 5.1', 'NORMAL'],
  ['12.5 mmol/L', '3.9–6.1', 'HIGH'],
  // Beyond what the instrument can tell: one end of the range is passed.
  ['>0.5', '0 - 0.5', 'HIGH'],
  ['<0.4', '0.4 - 4', 'LOW'],
  ['<0.5', '0 - 0.5', 'NORMAL'],
  // Ranges with one end.
  [9, 'up to 2', 'HIGH'],
  [2, 'up to 2', 'NORMAL'],
  [5, '<5', 'HIGH'],
  [8, 'from 10', 'LOW'],
  ['250 x10^9/L', '150 - 400', 'NORMAL'],
  ['-1', '-2 - 3', 'NORMAL'],
  // Nothing to compare.
  ['1:80', '0 - 40', undefined],
  ['120/80', '90 - 140', undefined],
  ['Positive', 'Negative', undefined],
  ['LAB260104', '3.5 - 5', undefined],
  [100, '60 - 110 (adults)', undefined],
])('%s against "%s" is %s', (value, range, flag) => {
  expect(judge(value, rangeIn(range))).toBe(flag);
});

test('critical limits count without a range, and one that is missing is no zero', () => {
  expect(judge('6.8', { criticalHigh: 6 })).toBe('CRITICAL HIGH');
  // The limit itself is critical already.
  const potassium = { criticalLow: 2.5, low: 3.5, high: 5.1, criticalHigh: 6 };
  expect(['2.5', '6'].map(value => judge(value, potassium))).toEqual(['CRITICAL LOW', 'CRITICAL HIGH']);
  expect(judge('-1', { criticalLow: null, low: null })).toBeUndefined();
  expect(['low', 'high'].map(end => rangeText({ [end]: 2 }))).toEqual(['from 2', 'up to 2']);
});
