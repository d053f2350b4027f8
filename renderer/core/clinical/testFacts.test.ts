/*
 * Checks laboratory facts looked up by a test's code or name, and whether a culture result in
 * words is alarming. The cases only call lookups on fixed tables, so they need no set-up and no
 * order.
 */
import { expect, test } from 'vitest';
import { bilirubinLimits, convertTest, isGrowthInSterile, misleadsInChildren, tubeOf } from './testFacts';

test('units are converted both ways, and never guessed', () => {
  expect(convertTest('glucose', 5, 'mmol/L', 'mg/dL')).toBe(90.08);
  expect(convertTest('creatinine', 1, 'mg/dL', 'umol/L')).toBe(88.4);
  // The row runs from % to mmol/mol, so this goes backwards and the offset comes off first: (48 +
  // 23.5) / 10.93 = 6.5416, kept to four digits.
  expect(convertTest('HbA1c', 48, 'mmol/mol', '%')).toBe(6.542);
  expect(convertTest('ferritin', 5, 'mmol/L', 'mg/dL')).toBeUndefined();
});

test('what a newborn needs goes by the hour', () => {
  // 9 hours lies halfway between the rows for 6 and 12, so 125 and 150 give 137.5, rounded to 138.
  // 500 is past the last row, which then holds.
  expect([0, 9, 24, 500].map(hours => bilirubinLimits(hours).light)).toEqual([100, 138, 200, 350]);
});

test('tests know their tube', () => {
  expect(tubeOf('aptt')).toEqual({ tube: 'Blue (citrate)', note: 'filled to the mark' });
  expect([tubeOf('K')?.tube, tubeOf('XYZ'), misleadsInChildren('ALP')]).toEqual([
    'Gold (gel) or red (plain)',
    undefined,
    true,
  ]);
});

// Findings are split at punctuation, "and" and "but", and parts without three letters in a row
// drop out: "E. coli" is judged by "coli". Once one part reports nothing, another must name a
// germ, so "final" raises no alarm.
test.each([
  ['BC', 'Gram-negative rods after 20 hours', true],
  ['bc', 'Salmonella typhi, not sensitive to ampicillin', true],
  ['BC', 'Coagulase-negative staphylococci', true],
  ['BC', 'Staphylococcus aureus, MRSA negative', true],
  ['BC', 'Aerobic bottle: no growth. Anaerobic bottle: Clostridium perfringens', true],
  ['BC', 'E. coli', true],
  ['BC', 'Gram stain: negative. Culture: no growth after 5 days, final', false],
  ['CSFM', 'No organisms seen, 3 lymphocytes, clear', false],
  ['CRYPTO', 'Cryptococcal antigen: negative', false],
  ['CSFM', 'No growth after 48 hours', false],
  ['CSFM', 'Culture negative', false],
  ['BC', 'Aerobic: no growth, anaerobic: S. aureus', true],
  ['BC', 'Bottle 1 no growth, bottle 2 GPC', true],
  ['BC', 'Aerobic: no growth, anaerobic: Bacteroides fragilis', true],
  ['BC', 'S. aureus in one bottle and no growth in the other', true],
  ['BC', 'Aerobic: Klebsiella / anaerobic: no growth', true],
  ['BC', 'No growth in aerobic and anaerobic bottles', false],
  ['BC', 'Culture negative after 48 hours', false],
  ['BC', 'Negative at 5 days', false],
  ['CRYPTO', 'Not detected', false],
  ['WOUND', 'Staphylococcus aureus', false],
])('%s "%s" tells of germs where there are none in health: %s', (code, finding, isAlarming) => {
  expect(isGrowthInSterile(code, finding)).toBe(isAlarming);
});
