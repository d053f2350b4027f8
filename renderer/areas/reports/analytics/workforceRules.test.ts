/*
 * Pins down the range, the comparison of nights and the tones of a rate, with the day passed in so
 * that the clock plays no part.
 */
import { expect, test } from 'vitest';
import { nightsOf, rateTone, workforceRange } from './workforceRules';

test('the range reaches as far ahead as back', () => {
  expect(workforceRange(7, '2026-03-15')).toEqual({ from: '2026-03-08', to: '2026-03-22' });
});

// The mean is (4 + 2 + 0) / 3 = 2, so a person with no nights still counts in it.
test('nights are compared with those of the ward', () => {
  const { text, tagOf } = nightsOf([{ nights: 4 }, { nights: 2 }, { nights: 0 }]);
  expect(text).toBe('Ward average 2.0 nights each over this range.');
  expect([4, 2, 0].map(nights => tagOf({ nights }))).toEqual(['+2.0 over', '', '-2.0 under']);
  expect(nightsOf([{ nights: 1 }]).text).toContain('1.0 night each');
});

// 95 itself is on target; a missing rate has a tone but no label.
test.each([
  [95, 'good', 'on target'],
  [94.9, 'warning', 'below target'],
  [84.9, 'critical', 'well below target'],
  [undefined, 'none', undefined],
])('a rate of %s is %s', (rate, tone, label) => {
  expect(rateTone(rate)).toEqual(label ? { tone, label } : { tone });
});
