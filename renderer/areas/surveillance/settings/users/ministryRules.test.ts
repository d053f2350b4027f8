/*
 * Pins how roles, initials, areas, stored levels and counts are worded or read, mostly where the
 * input is empty, unknown or differently named.
 */
import { expect, test } from 'vitest';
import { typedList } from '#core/kit/words';
import { initialsOf, ministryCountsOf, roleFilterCode, seesText, withStored } from './ministryRules';

const names = { country: 'Samoa', areas: new Map([['D01', 'Atua']]) };

// The empty piece between two commas is dropped, and so are the spaces around a code.
test('codes are typed as people type lists', () => {
  expect(typedList(' D01, , D02 ')).toEqual(['D01', 'D02']);
  expect(typedList('')).toEqual([]);
  expect(roleFilterCode('Super Admin')).toBe('super_admin');
});

// Only the first two words count, so Kila adds no letter, and a small one is made a capital.
test.each([
  ['Ana maria Kila', 'AM'],
  ['Unknown User', '?'],
  ['', '?'],
])('%j has the initials %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});

test('an invitation says how much of the country it opens', () => {
  expect(seesText('country', ['D01'], names)).toMatchObject({ text: 'Sees all of Samoa', wide: true });
  // Without a code the server narrows nothing, whatever the level.
  expect(seesText('district', [], names)).toMatchObject({ wide: true });
  // The known code gives the sentence its name; the unknown one is reported apart and does not
  // widen what is seen.
  expect(seesText('district', ['D01', 'X'], names)).toEqual({
    text: 'Sees Atua only',
    unknown: ['X'],
    wide: false,
  });
});

test('a level that is not offered stays when somebody is edited', () => {
  expect(withStored([{ value: 'country', label: 'Country' }], 'region').at(-1)).toEqual({
    value: 'region',
    label: 'Region',
  });
  // `totalUsers` stands in where `total` is missing, and a count under neither name is 0.
  expect(ministryCountsOf({ data: { totalUsers: 4, active: 3 } })).toEqual({
    total: 4,
    active: 3,
    pending: 0,
  });
});
