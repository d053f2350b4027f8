/*
 * Feeds small sets of allergy records and patient lists through allergyState and compares the
 * outcome, in the table as the finished sentence of allergiesInWords. One string thus checks which
 * entries survive the merging, their order and their wording. The other tests look at what that
 * sentence leaves out: the distinct names of allergyNames, who recorded a "none", and the records
 * in beside, which reach the words only after everyAllergy has merged them.
 */
import { expect, test } from 'vitest';
import {
  type AllergySources,
  allergiesInWords,
  allergyNames,
  allergyState,
  everyAllergy,
} from './allergyState';

// An entry is dropped only where another tells all of it: "swollen lips" (severe, rank 4) absorbs
// "rash" (mild, rank 1) under the same name, while "Penicillins: anaphylaxis" stays apart because
// its spelling differs. An intolerance never absorbs an allergy, so Codeine can appear twice.
// Empty entries with no usable list mean that nobody asked; null entries, or neither entries nor a
// list, mean a failed load.
test.each<[string, AllergySources, string]>([
  [
    'names with reactions, the most severe first',
    {
      entries: [
        { allergen: 'codeine', reaction: 'nausea', type: 'intolerance' },
        { allergen: 'latex', severity: 'mild' },
        { allergen: 'penicillin', reaction: 'anaphylaxis', status: 'unconfirmed' },
      ],
    },
    'penicillin: anaphylaxis · latex: mild reaction · codeine: nausea (intolerance)',
  ],
  [
    'an allergy that was written down several times by what was worst',
    {
      entries: [
        { allergen: 'Penicillin', reaction: 'rash', severity: 'mild' },
        { allergen: 'Penicillin', reaction: 'swollen lips', severity: 'severe' },
        { allergen: 'Penicillins', reaction: 'anaphylaxis' },
        { allergen: 'penicillin allergy' },
      ],
    },
    'Penicillins: anaphylaxis · Penicillin: swollen lips',
  ],
  [
    'a name alone by what somebody else has told of it',
    {
      entries: [
        { allergen: 'Penicillin' },
        { allergen: 'Codeine' },
        { allergen: 'Codeine', reaction: 'nausea', type: 'intolerance' },
        { allergen: 'Latex' },
        { allergen: 'Latex', reaction: 'hives', severity: 'mild' },
      ],
      listed: ['Penicillin: rash', 'Latex'],
    },
    'Penicillin: rash · Codeine · Latex: hives · Codeine: nausea (intolerance)',
  ],
  [
    'a mild allergy beside a severe intolerance',
    {
      entries: [
        { allergen: 'Codeine', reaction: 'vomiting', severity: 'severe', type: 'intolerance' },
        { allergen: 'Codeine', reaction: 'hives', severity: 'mild' },
      ],
    },
    'Codeine: vomiting (intolerance) · Codeine: hives',
  ],
  [
    'worse on the patient’s list than in a record',
    {
      entries: [{ allergen: 'Penicillin', reaction: 'rash', severity: 'mild' }],
      listed: ['Penicillin: anaphylaxis'],
    },
    'Penicillin: anaphylaxis · Penicillin: rash',
  ],
  [
    'what a letter names with its reaction, once',
    {
      entries: [{ allergen: 'Aspirin', reaction: 'Wheezing' }],
      listed: 'Aspirin: Wheezing, Egg: rash, swollen lips',
    },
    'Aspirin: Wheezing · Egg: rash, swollen lips',
  ],
  [
    'reactions that stand before what they come from',
    { entries: [], listed: 'Rash, penicillin; wheezing, aspirin' },
    'penicillin: Rash · aspirin: wheezing',
  ],
  [
    'commas within brackets',
    { entries: [], listed: 'Penicillin (rash, swollen lips), latex' },
    'Penicillin (rash, swollen lips) · latex',
  ],
  ['what only the patient’s list names', { entries: [], listed: 'Egg, Latex' }, 'Egg · Latex'],
  [
    'an allergy that has ended, though the list still names it',
    { entries: [{ name: 'Egg', clinicalStatus: 'resolved' }], listed: ['egg'] },
    'Allergies not asked',
  ],
  [
    'the same with its reaction beside it',
    { entries: [{ name: 'Egg', clinicalStatus: 'resolved' }], listed: 'Egg, rash, fever' },
    'Allergies not asked',
  ],
  [
    'an allergy that stands beside one that has ended',
    { entries: [{ name: 'Penicillin', clinicalStatus: 'resolved' }], listed: ['Penicillin: rash, sulfa'] },
    'Penicillin: rash, sulfa',
  ],
  ['a statement that there is none', { entries: [{ name: 'NKDA' }] }, 'No known allergies'],
  ['the same in other words', { entries: [{ name: 'Denies any allergies' }] }, 'No known allergies'],
  ['a narrower one', { entries: [{ name: 'No known drug allergies' }] }, 'No known drug allergies'],
  ['one that asked about food alone', { entries: [{ name: 'No food allergy' }] }, 'No food allergy'],
  ['none of a kind beside a named one', { listed: ['No known drug allergies', 'Fish'] }, 'Fish'],
  ['nothing written down', { entries: [], listed: ['N/A', ''] }, 'Allergies not asked'],
  ['records that did not load', { entries: null, listed: [] }, 'Allergies could not be loaded'],
  ['such ones beside a list', { entries: null, listed: ['Fish'] }, 'Fish · there may be more'],
  ['a list row without the field', {}, 'Allergies could not be loaded'],
  ['a patient’s record that did not load', { entries: [], beside: null }, 'Allergies could not be loaded'],
  ['the same beside a list', { entries: [], listed: ['Fish'], beside: null }, 'Fish · there may be more'],
])('reads %s', (_, sources, words) => {
  // The comparison is exact, so a changed order or separator fails as well.
  expect(allergiesInWords(allergyState(sources))).toBe(words);
});

test('the patient’s own list names a substance once, whatever it does', () => {
  const nausea = { allergen: 'Codeine', reaction: 'nausea', type: 'intolerance' };
  // The bare entry ranks 3, since an unstated severity may be a severe one, and the intolerance 0.
  // Neither absorbs the other, so the state holds both, and allergyNames folds them through a Set,
  // which needs the same spelling.
  expect(allergyNames(allergyState({ entries: [{ allergen: 'Codeine' }, nausea] }))).toEqual(['Codeine']);
});

test('"none" says who asked and when', () => {
  const entry = { name: 'No known allergies', recordedByName: 'Ruth Morea', recordedDate: '2026-03-01' };
  // Only a "none" state carries these two fields; its kind and text are left open here.
  expect(allergyState({ entries: [entry] })).toMatchObject({ by: 'Ruth Morea', at: '2026-03-01' });
});

test('a former record counts where it tells of worse', () => {
  const state = allergyState({ entries: [{ allergen: 'Penicillin', reaction: 'rash', severity: 'mild' }] });
  // Only beside changes between the calls, so the patient's own mild rash stays the same.
  const words = (reaction?: string) =>
    allergiesInWords(everyAllergy({ ...state, beside: [{ allergen: 'Penicillin', reaction }] }));
  // Without a reaction the former record is a bare name, of which the known rash already tells, so
  // it adds nothing.
  expect(words()).toBe('Penicillin: rash');
  // Anaphylaxis ranks 5 against 1 for the mild rash: the former record is added, and the rash then
  // drops out as told by it.
  expect(words('anaphylaxis')).toBe('Penicillin: anaphylaxis');
});
