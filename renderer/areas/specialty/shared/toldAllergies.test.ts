import { expect, test } from 'vitest';
import type { AllergyState } from '#core/clinical/allergyState';
import { checkedText, toldIn, withTold } from './toldAllergies';

const none: AllergyState = { kind: 'none', text: 'No known allergies' };

test.each([' ', 'Unknown'])('an allergy that was told as "%s" is never "checked"', drugAllergiesSpecify => {
  const told = toldIn([{ drugAllergies: true, drugAllergiesSpecify }]);
  expect(told).toEqual({ names: '', isUnnamed: true });
  expect(checkedText(withTold(none, told), told)).toContain('ask to which');
});

test('one with a name is compared, though the record says that there is none', () => {
  const told = toldIn([{}, { drugAllergies: true, drugAllergiesSpecify: 'penicillin, rash; sulfa' }]);
  const allergies = withTold(none, told);
  const named = [{ substance: 'penicillin: rash' }, { substance: 'sulfa' }];
  expect(allergies).toMatchObject({ kind: 'named', allergies: named });
  expect(checkedText(allergies, told)).toBe('Allergies and interactions checked');
  expect(checkedText(none, toldIn([{ drugAllergies: false }]))).toBe('Allergies and interactions checked');
});
