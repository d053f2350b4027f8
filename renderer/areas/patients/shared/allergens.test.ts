/*
 * Checks what allergenSuggestions offers for an empty field, a comma list and names chosen
 * elsewhere, with the options marked as allergenLists marks them.
 */
import { expect, test } from 'vitest';
import { allergenSuggestions, COMMON_ALLERGENS, NO_KNOWN_ALLERGY_OPTIONS } from './allergenRules';

const options = [
  ...NO_KNOWN_ALLERGY_OPTIONS.map(option => ({ ...option, noKnown: true })),
  ...COMMON_ALLERGENS,
];

test('an empty field offers the four statements, then 49 allergens', () => {
  const offered = allergenSuggestions(options, {});
  expect(offered).toHaveLength(53);
  expect([offered[0], offered[4], offered.at(-1)]).toEqual([
    'No known allergies',
    'Penicillin',
    'Adhesive plaster or tape',
  ]);
});

test('a statement of no allergies never stands beside a named one', () => {
  const typed = allergenSuggestions(options, { commaList: true, value: 'Penicillin, lat' });
  // Of 53 options, Penicillin before the comma and the four statements fall away, which leaves 48.
  // The unfinished "lat" narrows nothing.
  expect(typed).toHaveLength(48);
  expect(typed[0]).toBe('Penicillin, Amoxicillin');
  // The comma completes the name, and case does not matter.
  expect(allergenSuggestions(options, { commaList: true, value: 'NO known allergies, ' })).toEqual([]);
  const others = allergenSuggestions(options, { exclude: ['Latex'] });
  expect(others.filter(name => name === 'Latex' || name.startsWith('No known'))).toEqual([]);
});
