import { expect, test } from 'vitest';
import { changedCodes, draftOf, mappingToSend, parseCatalogCsv } from './catalogRules';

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
    [3, undefined],
    [4, true],
  ]);
});

test.each([
  [{ code: 'TFT', name: 'Free T4' }, 'The code TFT stands in line 2 too: this line takes its place'],
  [
    { code: 'XR', name: 'X-ray', type: 'Radiology' },
    '“Radiology” is not a known domain: taken as a laboratory test',
  ],
  [{ code: 'US', name: 'Scan', modality: 'US' }, 'A laboratory test with the modality US'],
  [{ code: 'FE', name: 'Ferritin', price: '1.250' }, 'The price 1.250 is read as 1.25'],
  [{ code: 'FE', name: 'Ferritin', price: '1,250' }, 'The price 1,250 is read as 1250'],
  [
    { code: 'GLU', name: 'HbA1c', loinc: '2345-7' },
    'Its standard code 4548-4 becomes 2345-7, to be reviewed',
  ],
])('what may be meant otherwise is named before the import: %o', (row, remark) => {
  const sheet = parseCatalogCsv([{ code: 'TFT', name: 'Thyroid function' }, row]);
  const changed = changedCodes(sheet, [{ id: 'a', localCode: 'GLU', standardCode: '4548-4' }]);
  expect([...sheet.remarks, ...changed].map(({ line, text }) => [line, text])).toEqual([[3, remark]]);
});

test('a mapping takes back what was emptied, and leaves alone what never was there', () => {
  const item = { id: 'a', name: 'Ferritin', standardCode: '2276-4', price: 12, modality: undefined };
  const draft = { ...draftOf(item), price: '' as const };
  expect(mappingToSend(draft, item)).toEqual({
    domain: 'lab',
    standardSystem: 'LOINC',
    standardCode: '2276-4',
    price: null,
    aoeRequired: false,
  });
});
