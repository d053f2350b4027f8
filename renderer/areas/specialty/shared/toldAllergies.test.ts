/*
 * Follows an allergy told at the clinic from the interviews through `toldIn` and `withTold` to the
 * text shown after a check.
 */
import { expect, test } from 'vitest';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { checkedText, toldIn, withTold } from './toldAllergies';

const none: AllergyState = { kind: 'none', text: 'No known allergies' };

// Blanks are trimmed away and "Unknown" names no allergy, so the answer counts as told but
// unnamed.
test.each([' ', 'Unknown'])('an allergy that was told as "%s" is never "checked"', drugAllergiesSpecify => {
  const told = toldIn([{ drugAllergies: true, drugAllergiesSpecify }]);
  expect(told).toEqual({ names: '', isUnnamed: true });
  expect(checkedText(withTold(none, told), told)).toContain('ask to which');
});

test('one with a name is compared, though the record says that there is none', () => {
  const told = toldIn([{}, { drugAllergies: true, drugAllergiesSpecify: 'penicillin, rash; sulfa' }]);
  const allergies = withTold(none, told);
  // The semicolon parts two allergies, while the comma stays within one and reads as a colon.
  const named = [{ substance: 'penicillin: rash' }, { substance: 'sulfa' }];
  expect(allergies).toMatchObject({ kind: 'named', allergies: named });
  expect(checkedText(allergies, told)).toBe('Allergies and interactions checked');
  expect(checkedText(none, toldIn([{ drugAllergies: false }]))).toBe('Allergies and interactions checked');
});

test.each(['loading', 'failed'] as const)('what was told makes no whole list of one that is %s', kind => {
  // The kind is kept, and the told name goes into `beside`, where the check for amoxicillin still
  // finds it.
  const allergies = withTold({ kind }, { names: 'penicillin', isUnnamed: false });
  expect(allergies.kind).toBe(kind);
  expect(knownAllergyTo({ drug: 'Amoxicillin' }, allergies)).toMatch(/penicillin/i);
});
