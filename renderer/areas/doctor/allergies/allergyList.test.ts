/*
 * Checks how one person's edits are merged into a list that may have changed meanwhile.
 */
import { expect, test } from 'vitest';
import { changedNames } from './allergyList';

// After the title: the list now, as opened, as edited, and the result. "egg" removes "Egg".
test.each([
  [
    'the first one',
    ['No known allergies'],
    ['No known allergies'],
    ['No known allergies', 'Latex'],
    ['Latex'],
  ],
  ['one beside a colleague’s', ['Egg', 'Fish'], ['Egg'], ['Egg', 'Latex'], ['Egg', 'Fish', 'Latex']],
  ['one that was removed', ['Egg', 'Fish'], ['egg'], [], ['Fish']],
  ['"none known", while a colleague found one', ['Fish'], [], ['No known allergies'], ['Fish']],
])('%s', (_, now, before, after, names) => {
  expect(changedNames(now, before, after)).toEqual(names);
});
