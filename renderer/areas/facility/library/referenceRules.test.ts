import { expect, test } from 'vitest';
import { referenceItem } from './referenceItems';
import {
  bodyOf,
  categoryCodeOf,
  duplicatesIn,
  filterItems,
  formOf,
  NO_FILTERS,
  referenceCsv,
} from './referenceRules';

const items = [
  { id: 'a', name: 'Fever, unspecified', icdCode: 'R50.9', inUse: 4 },
  {
    id: 'b',
    name: 'Old "grippe"',
    code: 'J11',
    active: false,
    usage_count: 0,
    synonyms: ['Flu', 'Influenza'],
  },
  { _id: 'c', name: '=Cmd', status: 'Needs review' },
].map(referenceItem);
const notes = duplicatesIn({ duplicates: [{ id: 'b', otherName: 'Influenza', reason: 'the same name' }] });
const found = (filters: object, kind: 'diagnoses' | 'symptoms' = 'diagnoses') =>
  filterItems(items, kind, { ...NO_FILTERS, ...filters }, notes).map(({ _id }) => _id);

test.each([
  [{ search: 'r50' }, ['a']],
  [{ status: 'retired' }, ['b']],
  [{ status: 'unused' }, ['b', 'c']],
  [{ status: 'needs review' }, ['c']],
  [{ withoutCode: true }, ['c']],
  [{ duplicates: true }, ['b']],
])('diagnoses filtered by %j', (filters, ids) => {
  expect(found(filters)).toEqual(ids);
});

test('switches for diagnoses hide no symptom', () => {
  expect(found({ withoutCode: true, duplicates: true }, 'symptoms')).toHaveLength(3);
});

test('the file keeps quotes apart and runs nothing in a spreadsheet', () => {
  expect(referenceCsv(items).split('\n')).toEqual([
    'ID,Name,ICD Code,SNOMED Code,Status,In Use',
    'a,"Fever, unspecified",R50.9,,Active,4',
    'b,"Old ""grippe""",J11,,Retired,0',
    "c,'=Cmd,,,Needs review,0",
  ]);
});

test.each([
  ['Chest pain', 'CHEPAI'],
  ['Abdominal pain and swelling', 'ABDPAIAN'],
  ['Fever', 'FEV'],
])('the category "%s" gets the code %s', (name, code) => {
  expect(categoryCodeOf(name)).toBe(code);
  expect(bodyOf('categories', { ...formOf(undefined), name }, true)).toEqual({ name, code });
});

test('an emptied field is taken away from an entry, and left out of a new one', () => {
  const form = { ...formOf(items[0]), code: ' ', sortOrder: 3 };
  expect(bodyOf('diagnoses', form, false)).toEqual({
    name: 'Fever, unspecified',
    icdCode: null,
    snomedCode: null,
    sortOrder: 3,
  });
  expect(bodyOf('diagnoses', form, true)).toEqual({ name: 'Fever, unspecified', sortOrder: 3 });
});
