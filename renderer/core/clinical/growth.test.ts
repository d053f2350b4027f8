/*
 * Pins down when a weight, a height or a birth weight raises a question and when it passes in
 * silence. Each table row goes through one of the three functions, and its last cell says what to
 * expect: part of the question, an empty text for no question, or a plain yes or no for birth
 * weights. The tables for `askAboutGrowth` and `askAboutSlip` share some cases, such as 60 kg
 * after 70 kg, which the first asks about and the second lets pass.
 */
import { expect, test } from 'vitest';
import { askAboutBirthWeight, askAboutGrowth, askAboutSlip, type GrowingPerson } from './growth';

/**
 * Former measurements are dated relative to this moment, so a moved date changes which limit
 * applies: 2026-12-25 lies within the 7 days in which an adult may change by 5%, 2025-12-25 far
 * outside.
 */
const NOW = new Date('2026-12-31T10:00:00');
const plain = (text: string) => text.replaceAll('\u00A0', ' ');

test.each<[string, number, GrowingPerson, { value: number; at: string } | undefined, string]>([
  ['a slipped point', 32, { ageDays: 1 }, undefined, 'Weight 32 kg at 1 day? Usual are 1.7 to 5.7 kg.'],
  ['a usual newborn', 3.2, { ageDays: 1, sex: 'female' }, undefined, ''],
  ['a tiny one in a newborn unit', 0.6, { ageDays: 1, isPremature: true }, undefined, ''],
  [
    'pounds for kilograms',
    31,
    { ageDays: 1100, sex: 'male' },
    { value: 14, at: '2026-12-01' },
    'last was 14 kg',
  ],
  ['what a small baby gains in a month', 4.5, { ageDays: 31 }, { value: 3.4, at: '2026-12-01' }, ''],
  ['grams for kilograms', 1.75, { ageDays: 20 }, { value: 1.45, at: '2026-12-30' }, 'last was 1.45 kg'],
  ['what an adult lost in a week', 60, { ageDays: 15000 }, { value: 70, at: '2026-12-25' }, 'last was 70 kg'],
  ['what an adult lost in a year', 60, { ageDays: 15000 }, { value: 70, at: '2025-12-25' }, ''],
])('%s', (_, weight, person, last, text) => {
  // Questions hold a no-break space before the unit, which the plain spaces of the table would not
  // match.
  const asked = plain(askAboutGrowth('weight', weight, person, last, NOW));
  // Each string contains the empty one, so `toContain` would pass whatever was asked; silence
  // needs `toBe`.
  if (text) expect(asked).toContain(text);
  else expect(asked).toBe('');
});

test('a height is asked about too', () => {
  expect(askAboutGrowth('height', 180, { ageDays: 1 })).toContain('42 to 57');
});

// At 365 days the median is 9.25 kg, so without a usable former weight 4.6 to 18.5 kg pass. The
// saved 88 kg is above twice the upper limit of 15 and is not used for comparison. The 3.2 kg of a
// year before is first scaled by 9.25 / 3.25 to about 9.1 kg; unscaled, 9.5 would be more than
// double.
test.each<[string, number, GrowingPerson, { value: number; at: string } | undefined, string]>([
  ['digits of an adult that changed places', 26, {}, { value: 62, at: '2026-12-27' }, 'last was 62 kg'],
  [
    'a slipped point of a newborn',
    17.2,
    { ageDays: 0 },
    { value: 1.75, at: '2026-12-31' },
    'last was 1.75 kg',
  ],
  ['an adult’s weight for a toddler', 72, { ageDays: 365 }, undefined, 'Usual are 5.6 to 15 kg'],
  [
    'another slip after one that was saved',
    72,
    { ageDays: 365 },
    { value: 88, at: '2026-12-31' },
    'Usual are 5.6 to 15 kg. The last was 88 kg',
  ],
  ['the right weight after a slip', 9.5, { ageDays: 365 }, { value: 88, at: '2026-12-31' }, ''],
  ['a child whose age nobody knows', 12, {}, { value: 11.5, at: '2026-12-25' }, ''],
  ['water that was lost in a week', 60, { ageDays: 15000 }, { value: 70, at: '2026-12-25' }, ''],
  ['what a baby gains in its first year', 9.5, { ageDays: 365 }, { value: 3.2, at: '2025-12-31' }, ''],
  ['a tiny one in a newborn unit', 0.6, { ageDays: 1, isPremature: true }, undefined, ''],
  ['a heavy adult', 130, { ageDays: 15000 }, undefined, ''],
])('%s', (_, weight, person, last, text) => {
  const asked = plain(askAboutSlip('weight', weight, person, last, NOW));
  if (text) expect(asked).toContain(text);
  else expect(asked).toBe('');
});

// At 39 weeks the usual weight lies three quarters of the way from 2600 to 3400 g, at 3200, so
// 1600 to 6400 g pass. At 27 weeks it is 975 g, and 2600 is more than double. Without weeks the
// lower limit is 500 g.
test.each<[number, number | undefined, boolean]>([
  [350, 39, true],
  [3500, 39, false],
  [900, 27, false],
  [2600, 27, true],
  [900, undefined, false],
  [320, undefined, true],
])('%s g at %s weeks: asked about is %s', (grams, weeks, isAsked) => {
  expect(askAboutBirthWeight(grams, weeks) !== '').toBe(isAsked);
});
