import { expect, test } from 'vitest';
import type { LabResult, ResultField } from '../services/labRecords';
import {
  linesOfRequest,
  numberIn,
  pairResults,
  problemWith,
  type ResultEntryRow,
  resultFlag,
  valuesOf,
  withResults,
} from './resultRules';

const line = (fields: Partial<ResultEntryRow>): ResultEntryRow => ({
  ...linesOfRequest(['K'], '', { K: 'Potassium' })[0]!,
  ...fields,
});
const potassium = { referenceRange: '3.5 - 5.0', critLow: 2.5, unit: 'mmol/L' };

test.each<[string, Partial<ResultEntryRow>, string | undefined]>([
  ['2.1', potassium, 'CRITICAL LOW'],
  ['3.0', potassium, 'LOW'],
  ['5.0', potassium, 'NORMAL'],
  ['9', potassium, 'HIGH'],
  ['6.8 mmol/L', { ...potassium, critHigh: 6 }, 'CRITICAL HIGH'],
  ['<2', potassium, 'CRITICAL LOW'],
  ['1,200', { referenceRange: '150–400' }, 'HIGH'],
  ['15', { referenceRange: '10 to 20' }, 'NORMAL'],
  // Limits without a range that can be read, and none at all.
  ['5.1', { critHigh: 4 }, 'CRITICAL HIGH'],
  ['60', { referenceRange: '70 - ', critLow: 54 }, undefined],
  ['5', {}, undefined],
  // No numbers, whatever digits they hold.
  ['1:80', { referenceRange: '0 - 40' }, undefined],
  ['Positive', potassium, undefined],
])('%s is %#', (value, fields, flag) => {
  expect(resultFlag(line({ ...fields, value }))).toBe(flag);
});

test('values go out as numbers where they are some, with what the person saw', () => {
  expect(numberIn({ value: '7.20', unit: '' })).toBe(7.2);
  const body = valuesOf([line({ ...potassium, value: '2.10 mmol/l' })], 'e1', ' ');
  expect(body).toEqual({
    values: { result: 2.1 },
    fieldFlags: {
      result: { isAbnormal: true, isCritical: true, referenceRange: '3.5 - 5.0', unit: 'mmol/L' },
    },
    equipmentId: 'e1',
  });
  expect(valuesOf([line({ value: '<5' })]).values).toEqual({ result: '<5' });
});

test('a decimal comma is asked back: the server would read a text, and no limit would hold', () => {
  expect(problemWith([line({ value: '6,8' })])).toBe('Potassium: write decimals with a point, 6.8.');
  expect(problemWith([line({ value: '1,200' })])).toBe('');
  expect(problemWith([line({ value: '3' }), line({ value: ' ' })])).toBe(
    'Please enter a result value for all tests.',
  );
});

const result = (id: string, testName: string, fields: ResultField[] = []): LabResult => ({
  id,
  test: { testName, fieldDefinitions: fields },
});

test('a value never lands under another test, in whatever order the records come', () => {
  const lines = linesOfRequest([{ testName: 'Sodium' }, { testName: 'Iron, total' }, 'Potassium'], '', {});
  const results = [result('x', 'Something else'), result('k', 'POTASSIUM'), result('n', 'sodium')];
  const pairs = [...pairResults(lines, results)].map(([{ id }, own]) => [id, own.map(each => each.testName)]);
  expect(pairs).toEqual([
    ['x', ['Iron, total']],
    ['k', ['Potassium']],
    ['n', ['Sodium']],
  ]);
  expect(pairResults(lines, results.slice(1)).size).toBe(2);
  // Two that fit no name could be either; records that name no test stand in the order of the request.
  const strange = [result('x', 'Something else'), result('y', 'Anything'), result('n', 'sodium')];
  expect(pairResults(lines, strange).size).toBe(1);
  expect(pairResults(lines, [{ id: 'a' }, { id: 'b' }, { id: 'c' }]).size).toBe(3);
});

test('a panel has a line for each of its values', () => {
  const count = result('f', 'Full blood count', [
    { fieldName: 'hb', label: 'Haemoglobin', unit: 'g/dL', referenceRange: { low: 11.5, criticalLow: 7 } },
    { fieldName: 'plt', label: 'Platelets' },
  ]);
  const lines = withResults(linesOfRequest(['FBC'], '', { FBC: 'Full blood count' }), [count]);
  expect(lines).toMatchObject([
    {
      key: '0.hb',
      testName: 'Haemoglobin',
      panel: 'Full blood count',
      unit: 'g/dL',
      referenceRange: '11.5 - ',
      critLow: 7,
    },
    { key: '0.plt', testName: 'Platelets', unit: '', referenceRange: '' },
  ]);
  expect([...pairResults(lines, [count]).values()].flat()).toHaveLength(2);
});

test('what was saved of this sample is filled in, never what was found in one that was refused', () => {
  const result: LabResult = {
    id: 'r',
    test: { testCode: 'K', fieldDefinitions: [{ fieldName: 'result' }] },
    values: { result: 4.2 },
    resultedAt: '2026-12-30T10:00:00Z',
  };
  const valueAt = (taken: string) => withResults([line({})], [result], taken)[0]!.value;
  expect(['2026-12-30T09:00:00Z', '2026-12-30T11:00:00Z', ''].map(valueAt)).toEqual(['4.2', '', '']);
});
