import { expect, test } from 'vitest';
import { allergiesIn, asksForAllergies, saysOnlyYes } from './allergiesInForms';

test.each([
  ['Penicillin (rash), peanuts', ['Penicillin (rash)', 'peanuts']],
  ['NKDA', undefined],
  ['No', undefined],
  ['none known', undefined],
  ['', undefined],
  ['Nil of note', undefined],
  ['Patient denies allergies', undefined],
  ['As per chart', undefined],
  ['Known drug allergy', undefined],
  ['Known penicillin allergy', ['Known penicillin allergy']],
  ['Other: latex', ['Other: latex']],
  ['Yes - penicillin and sulfa', ['penicillin', 'sulfa']],
  ['No known drug allergy but allergic to shellfish', ['shellfish']],
])('"%s" under "Allergies"', (answer, names) => {
  const field = { label: 'Allergies', type: 'text' };
  expect(asksForAllergies(field)).toBe(true);
  expect(allergiesIn(answer, field)).toEqual(names);
});

test('what is chosen counts, and "Which" below the question', () => {
  const any = {
    code: 'any',
    label: 'Any drug allergy?',
    type: 'radio',
    options: [{ value: 'y', label: 'Yes' }],
  };
  const which = { code: 'which', label: 'Which', type: 'text', conditional: { field: 'any' } };
  const penicillin = {
    label: 'Allergic to',
    type: 'multiselect',
    options: [{ value: 'p', label: 'Penicillin' }],
  };
  expect(allergiesIn('y', any)).toBeUndefined();
  expect(allergiesIn('y', { ...any, label: 'Latex allergy?' })).toEqual(['Latex']);
  expect(asksForAllergies(which, [any, which])).toBe(true);
  expect(asksForAllergies({ ...which, conditional: { all: [{ field: 'any' }] } }, [any])).toBe(true);
  expect(asksForAllergies(which, [which])).toBe(false);
  expect(allergiesIn(['p'], penicillin)).toEqual(['Penicillin']);
  for (const label of ['Allergies in the family', 'Allergies checked by', 'Allergy wristband'])
    expect(asksForAllergies({ label, type: 'text' }), label).toBe(false);
});

test.each([
  ['Any allergies?', true, true],
  ['Does the patient have any known drug allergies?', 'Yes', true],
  ['Allergies', 'no', false],
  ['Allergies', 'penicillin', false],
  ['Allergies', '', undefined],
  ['No known allergies', true, undefined],
  ['Allergies documented', true, undefined],
  ['Latex allergy', true, undefined],
])('"%s" answered with %s leaves open which', (label, answer, isOpen) => {
  expect(saysOnlyYes(answer, { label, type: typeof answer === 'string' ? 'text' : 'boolean' })).toBe(isOpen);
});
