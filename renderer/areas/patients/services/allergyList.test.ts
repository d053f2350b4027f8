/*
 * Runs changedNames over a table of name lists and compares the exact result, order included: kept
 * names come first, additions last.
 */
import { expect, test } from 'vitest';
import { changedNames } from './allergyList';

// A row holds its title, then now, before, after and the expected names; "egg" against "Egg" shows
// that case is ignored.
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
  [
    'one added, one removed and one of a colleague',
    ['latex', 'Dust', 'Penicillin'],
    ['Latex', 'Dust'],
    ['Dust', 'Aspirin'],
    ['Dust', 'Penicillin', 'Aspirin'],
  ],
  ['"none known", while a colleague found one', ['Fish'], [], ['No known allergies'], ['Fish']],
])('%s', (_, now, before, after, names) => {
  expect(changedNames(now, { before, after })).toEqual(names);
});
