/*
 * Checks how typed viral loads are read, written out and put into bands, and which are asked back.
 */
import { expect, test } from 'vitest';
import { formatViralLoad, readViralLoad, viralLoadBand } from './viralLoad';

// 49 and 50, and 999 and 1000, stand on either side of a band's limit.
test.each([
  ['12000', '12,000 copies/mL', 'not_suppressed'],
  ['12 000 copies/mL', '12,000 copies/mL', 'not_suppressed'],
  ['<20', '< 20', 'undetectable'],
  ['< 400', '< 400', 'low_level'],
  ['Not detected', 'Not detected', 'undetectable'],
  ['49', '49 copies/mL', 'undetectable'],
  ['50', '50 copies/mL', 'low_level'],
  ['999', '999 copies/mL', 'low_level'],
  ['1000', '1,000 copies/mL', 'not_suppressed'],
])('%s is %s, %s', (typed, text, band) => {
  const { value } = readViralLoad(typed);
  expect([formatViralLoad(value), viralLoadBand(value!)]).toEqual([text, band]);
});

// '5' could be a logarithm, meaning 100,000 copies; '12.000' could be twelve thousand or twelve.
test.each(['12.000', '12,000', '1.200.000', 'high', '-5', '4.2', '5', '<1,3'])(
  '%s is asked back, never guessed',
  typed => {
    const { value, problem } = readViralLoad(typed);
    expect(value).toBeUndefined();
    expect(problem).toBeTruthy();
  },
);
