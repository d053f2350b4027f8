/*
 * Pins down how library codes, tier marks and the starter summary are written, including blank
 * input and failed templates.
 */
import { expect, test } from 'vitest';
import { EVERYWHERE, starterText, typedCodes, withMark } from './libraryRules';

// Index 2 is the third place: two marks before it and four after stay as they were.
test('codes and marks are sent as the library keeps them', () => {
  expect(typedCodes(' cardiology dental,, ent ')).toEqual(['CARDIOLOGY', 'DENTAL', 'ENT']);
  expect(typedCodes(' ')).toEqual([]);
  expect(withMark(EVERYWHERE, 2, '-')).toBe('II-IIII');
});

test('what could not be published is named', () => {
  expect(starterText({ installed: 0, skipped: 4, failed: [] })).toBe(
    'Starter library: 0 installed, 4 already there.',
  );
  expect(starterText({ installed: 2, skipped: 0, failed: ['A', 'B'] })).toBe(
    'Starter library: 2 installed, 0 already there, 2 could not be published (A, B).',
  );
});
