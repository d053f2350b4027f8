import { expect, test } from 'vitest';
import type { ExternalOrderItem } from '../../services/externalDiagnosticsService';
import { deriveResultFlag } from '../../shared/external/resultFlags';
import { entriesOf, paperOf, resultsToSend, savedMeanwhile } from './manualResultRules';

test.each<[value: string, range: string, flag: string | undefined]>([
  ['5.2', '3.9 - 5.5', 'N'],
  ['3.8', '3.9 - 5.5', 'L'],
  ['5.6 mmol/L', '3.9 - 5.5', 'H'],
  // Half the range away is dangerous.
  ['6.3', '3.9 - 5.5', 'HH'],
  ['3.1', '3.9 - 5.5', 'LL'],
  ['250 x10^9/L', '150 – 400', 'N'],
  ['1,200', '150 to 1,000', 'H'],
  ['5,6', '3.9 - 5.5', 'H'],
  ['4,5', '3,9 - 5,5', 'N'],
  ['0,125', '0,1 - 0,4', 'N'],
  ['-2', '-1 - 3', 'L'],
  ['<0.5', '> 0.5', 'L'],
  ['0.5', '< 0.5', 'H'],
  ['0.5', '<= 0.5', 'N'],
  ['non-reactive', 'Non reactive', 'N'],
  ['Positive', 'Negative', 'A'],
  // What cannot be compared is not called normal.
  ['Positive', '0 - 5', undefined],
  ['7', 'Negative', undefined],
  ['1:40', '< 1:80', undefined],
  ['4.5', '5.5 - 3.9', undefined],
  // Cells are counted from one field to the next.
  ['8-10 /HPF', '0 - 5', 'HH'],
  ['4 - 8', '0 - 5', undefined],
  ['7', '', undefined],
])('%s in %s is %s', (value, range, flag) => {
  expect(deriveResultFlag(value, range)).toBe(flag);
});

const ferritin: ExternalOrderItem = {
  id: 'a',
  name: 'Ferritin',
  domain: 'lab',
  localCode: 'FERR',
  status: 'sent',
};
const scan: ExternalOrderItem = { id: 'b', name: 'CT', domain: 'imaging', status: 'sent' };
const known: ExternalOrderItem = {
  id: 'c',
  name: 'HbA1c',
  domain: 'lab',
  status: 'resulted',
  result: { value: '8.9', unit: '%', referenceRange: '4.0 - 5.9' },
};
const items = [ferritin, scan, known];
const typed = (changes: Record<string, object>) => {
  const entries = entriesOf(items);
  return Object.fromEntries(items.map(({ id }) => [id, { ...entries[id]!, ...changes[id] }]));
};

test('only what was typed or corrected is sent, with its flag', () => {
  expect(resultsToSend(items, typed({ a: { value: '9', referenceRange: '15 - 150' } }))).toEqual({
    results: [
      {
        itemId: 'a',
        localCode: 'FERR',
        testName: 'Ferritin',
        value: '9',
        referenceRange: '15 - 150',
        flag: 'L',
      },
    ],
  });
  expect(resultsToSend(items, typed({ c: { value: '5.0' } })).results).toMatchObject([
    { itemId: 'c', value: '5.0', unit: '%', flag: 'N' },
  ]);
  expect(resultsToSend(items, typed({ b: { reportText: 'No mass' } })).results).toMatchObject([
    { itemId: 'b', reportText: 'No mass' },
  ]);
});

test('what no range can tell is marked critical by hand, and stays so', () => {
  const marked = typed({ b: { reportText: 'Free air under the diaphragm', isCritical: true } });
  expect(resultsToSend(items, marked).results).toMatchObject([{ itemId: 'b', flag: 'HH' }]);
  const low = typed({ a: { value: '9', referenceRange: '15 - 150', isCritical: true } });
  expect(resultsToSend(items, low).results).toMatchObject([{ itemId: 'a', flag: 'LL' }]);
  const saved: ExternalOrderItem = {
    ...scan,
    status: 'resulted',
    result: { reportText: 'Free air', flag: 'HH' },
  };
  const [entry] = Object.values(entriesOf([saved]));
  expect(resultsToSend([saved], { b: { ...entry!, reportText: 'Free air, large' } }).results).toMatchObject([
    { flag: 'HH' },
  ]);
});

test('what a colleague has saved meanwhile is not overwritten unseen', () => {
  const { results } = resultsToSend(items, typed({ a: { value: '9' }, c: { value: '5.0' } }));
  const theirs = { value: '12', unit: 'µg/L', verifiedBy: 'Ana Leka' };
  expect(savedMeanwhile(items, items, results)).toBe('');
  expect(
    savedMeanwhile(items, [{ ...ferritin, status: 'resulted', result: theirs }, scan, known], results),
  ).toMatch(/^Ferritin 12 µg\/L was saved meanwhile \(verified by Ana Leka\)/);
});

test.each<[what: string, changes: Record<string, object>, problem: RegExp]>([
  ['nothing', {}, /Nothing to save/],
  [
    'a unit alone, beside a whole result',
    { a: { unit: 'µg/L' }, b: { reportText: 'No mass' } },
    /for Ferritin/,
  ],
  ['a result that was taken away', { c: { value: '', unit: '', referenceRange: '' } }, /for HbA1c/],
])('%s is not saved', (_, changes, problem) => {
  expect(resultsToSend(items, typed(changes))).toEqual({
    results: [],
    problem: expect.stringMatching(problem),
  });
});

test('a corrected result keeps its scanned paper', () => {
  const item = { id: 'a', status: 'resulted', result: { value: '0,012', reportKey: 'scans/1.pdf' } };
  expect(paperOf([item, { id: 'b' }], [{ itemId: 'a', value: '1.2' }])).toEqual({ reportKey: 'scans/1.pdf' });
  expect(paperOf([item, { id: 'b' }], [{ itemId: 'b', value: '1.2' }])).toEqual({});
});
