import { expect, test } from 'vitest';
import { draftOf, mappingToSend, parseCatalogCsv } from './catalogRules';

test('a price list is read by the headings that providers write', () => {
  const { items, remarks } = parseCatalogCsv([
    { 'Test Code': 'MR1', Description: 'MRI of the knee', TYPE: 'Imaging', Fee: '1,100.50', AOE: 'Yes' },
    {
      'Test Code': 'FE',
      Description: 'Ferritin',
      TYPE: 'blood',
      Fee: 'on request',
      AOE: '',
      constructor: 'x',
    },
    { 'Test Code': '', Description: 'Without a code', TYPE: '', Fee: '5', AOE: '' },
    { 'Test Code': 'HB', Description: 'Haemoglobin', TYPE: 'lab', Fee: '12,50', AOE: 'no' },
  ]);
  expect(items).toEqual([
    { localCode: 'MR1', name: 'MRI of the knee', domain: 'imaging', price: 1100.5, aoeRequired: true },
    { localCode: 'FE', name: 'Ferritin', domain: 'lab' },
    { localCode: 'HB', name: 'Haemoglobin', domain: 'lab', price: 12.5, aoeRequired: false },
  ]);
  expect(remarks.map(({ line, wrong }) => [line, wrong])).toEqual([
    [3, undefined],
    [4, true],
  ]);
});

test('a mapping takes back what was emptied, and leaves alone what never was there', () => {
  const item = { id: 'a', name: 'Ferritin', standardCode: '2276-4', price: 12, modality: undefined };
  const draft = { ...draftOf(item), price: '' as const };
  expect(mappingToSend(draft, item)).toEqual({
    ...{ domain: 'lab', standardSystem: 'LOINC', standardCode: '2276-4' },
    ...{ price: null, aoeRequired: false },
  });
});
