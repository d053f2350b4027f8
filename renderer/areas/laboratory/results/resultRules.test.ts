/*
 * Checks the rules that turn typed laboratory values into flags, questions to the person and the
 * body that is sent. Lines are built from a request, joined with result records by pairResults and
 * withResults, and then judged or sent. The later tests follow a saved value back into the form,
 * where the collection time, the unit and a failed control decide whether it is filled in again.
 */
import { expect, test } from 'vitest';
import { labOrderOf } from '../services/labOrder';
import { testFindingsOf } from '../services/testFindings';
import {
  hardlyPossible,
  isAsDoubted,
  isHeld,
  linesOfRequest,
  numberIn,
  pairResults,
  problemWith,
  type ResultEntryRow,
  resultFlag,
  valuesOf,
  withResults,
} from './resultRules';

const linesOf = (tests: unknown[], names: Record<string, string> = {}) =>
  linesOfRequest(labOrderOf({ tests }).tests, '', names);
/**
 * A single potassium line with key "0" and field name "result", on which each case lays only the
 * fields it is about.
 */
const line = (fields: Partial<ResultEntryRow>): ResultEntryRow => ({
  ...linesOf(['K'], { K: 'Potassium' })[0]!,
  ...fields,
});
/**
 * There is no upper critical limit here, so 9 is merely HIGH; the case with 6.8 adds critHigh 6 to
 * become critical.
 */
const potassium = { referenceRange: '3.5 - 5.0', critLow: 2.5, unit: 'mmol/L' };

// Each row holds the typed value, the fields of the line and the expected flag. The bounds belong
// to the range, so 5.0 is NORMAL, and 60 under "from 70" stays LOW because it is not below the
// critical 54.
test.each<[string, Partial<ResultEntryRow>, string | undefined]>([
  ['2.1', potassium, 'CRITICAL LOW'],
  ['3.0', potassium, 'LOW'],
  ['5.0', potassium, 'NORMAL'],
  ['9', potassium, 'HIGH'],
  ['6.8 mmol/L', { ...potassium, critHigh: 6 }, 'CRITICAL HIGH'],
  ['<2', potassium, 'CRITICAL LOW'],
  ['1,200.5', { referenceRange: '150–400' }, 'HIGH'],
  ['0,12', { referenceRange: '0 - 0.5' }, 'NORMAL'],
  ['15', { referenceRange: '10 to 20' }, 'NORMAL'],
  // Limits without a range that can be read, and none at all.
  ['5.1', { critHigh: 4 }, 'CRITICAL HIGH'],
  ['60', { referenceRange: 'from 70', critLow: 54 }, 'LOW'],
  // A grown-up's range tells nothing of a child, but for what is critical.
  ['100', { referenceRange: '60 - 110', isAdultRange: true }, undefined],
  ['742', { referenceRange: '60 - 110', critHigh: 500, isAdultRange: true }, 'CRITICAL HIGH'],
  ['5', {}, undefined],
  // No numbers, whatever digits they hold.
  ['1:80', { referenceRange: '0 - 40' }, undefined],
  ['Positive', potassium, undefined],
])('%s is %#', (value, fields, flag) => {
  expect(resultFlag(line({ ...fields, value }))).toBe(flag);
});

test('values go out as numbers where they are some, with what the person saw', () => {
  expect(numberIn({ value: '7.20', unit: '' })).toBe(7.2);
  // The unit is cut off whatever its case, leaving 2.1, which is under the critical 2.5 and so
  // sets both flags. Notes of blanks only are left out of the body.
  const body = valuesOf([line({ ...potassium, value: '2.10 mmol/l' })], 'e1', ' ');
  expect(body).toEqual({
    values: { result: 2.1 },
    fieldFlags: {
      result: { isAbnormal: true, isCritical: true, referenceRange: '3.5 - 5.0', unit: 'mmol/L' },
    },
    equipmentId: 'e1',
  });
  // The sign is part of the finding, so the value goes out as text and not as the number 5.
  expect(valuesOf([line({ value: '<5' })]).values).toEqual({ result: '<5' });
});

// An empty problem lets the value through. "haemolysed" passes since it holds no number that could
// be mistaken, while "6.8 H" would escape the limits unnoticed.
test.each([
  ['6,8', ''],
  ['0,123', 'Potassium: Write 0.123 with a point'],
  ['1,200', 'Potassium: 1200 or 1.2?'],
  ['6.8 H', 'Potassium: write only the number, without "H".'],
  ['haemolysed', ''],
  ['LAB260104', 'Potassium: LAB260104 is a code, not a value.'],
  [' ', 'Please enter a result value for all tests.'],
])('"%s": what could alarm nobody, or be another number, is asked back', (value, problem) => {
  expect(problemWith([line({ ...potassium, value })])).toBe(problem);
});

// The third entry says whether the person is asked. Only the panel is searched for other fluids,
// so "Sodium, serum" is still checked, and a sign is set aside: ">10" counts as 10.
test.each<[string, Partial<ResultEntryRow>, boolean]>([
  ['a slipped point', { value: '45' }, true],
  ['the highest that was survived', { value: '11,9' }, false],
  ['a limit of the instrument', { value: '>10' }, false],
  ['confirmed before', { value: '45', held: '45' }, false],
  ['an albumin in another unit', { testName: 'Albumin', unit: 'g/dL', value: '4.1' }, false],
  ['an albumin in the wrong unit', { testName: 'Albumin', unit: 'g/L', value: '4.1' }, true],
  ['platelets in single ones', { testName: 'Platelets', unit: 'x10^9/L', value: '250000' }, true],
  ['a unit that nobody knows', { unit: 'drops', value: '45' }, false],
  ['the salt in urine', { panel: 'Urine electrolytes', value: '45' }, false],
  ['the acid in urine', { testName: 'pH', panel: 'Urinalysis', unit: '', value: '5.5' }, false],
  ['the acid in blood', { testName: 'pH', panel: 'Blood gases', unit: '', value: '5.5' }, true],
  ['a slip in a test that names its tube', { testName: 'Sodium, serum', value: '5' }, true],
  ['a test without such a range', { testName: 'Ferritin', unit: 'µg/L', value: '99999' }, false],
])('what hardly anybody alive has is asked about: %s', (_, changes, isAsked) => {
  expect(hardlyPossible([line({ ...potassium, unit: 'mmol/L', ...changes })])).toHaveLength(isAsked ? 1 : 0);
});

const result = (id: string, testName: string, fieldDefinitions: object[] = []) =>
  testFindingsOf({ id, test: { testName, fieldDefinitions } });

// Sodium and potassium are matched by name without regard to case. That leaves one record and one
// line, Iron, which may then be joined by place.
test('a value never lands under another test, in whatever order the records come', () => {
  const lines = linesOf([{ testName: 'Sodium' }, { testName: 'Iron, total' }, 'Potassium']);
  const results = [result('x', 'Something else'), result('k', 'POTASSIUM'), result('n', 'sodium')];
  const pairs = [...pairResults(lines, results)].map(([{ _id }, own]) => [
    _id,
    own.map(each => each.testName),
  ]);
  // The pairs come in the order of the records, although the first record was matched last.
  expect(pairs).toEqual([
    ['x', ['Iron, total']],
    ['k', ['Potassium']],
    ['n', ['Sodium']],
  ]);
  // Without the odd record, the iron line stays unpaired instead of taking a record that names
  // another test.
  expect(pairResults(lines, results.slice(1)).size).toBe(2);
  // Two that fit no name could be either; records that name no test stand in the order of the request.
  const strange = [result('x', 'Something else'), result('y', 'Anything'), result('n', 'sodium')];
  // Two named records are left for two lines, so place proves nothing and only sodium is paired.
  expect(pairResults(lines, strange).size).toBe(1);
  expect(pairResults(lines, [{ id: 'a' }, { id: 'b' }, { id: 'c' }].map(testFindingsOf)).size).toBe(3);
});

test('a panel has a line for each of its values', () => {
  const count = result('f', 'Full blood count', [
    { fieldName: 'hb', label: 'Haemoglobin', unit: 'g/dL', referenceRange: { low: 11.5, criticalLow: 7 } },
    { fieldName: 'plt', label: 'Platelets' },
  ]);
  // The one line of the request becomes two, with the field name added to its key. Platelets has
  // no unit or range of its own and takes none from the panel.
  const lines = withResults(linesOf(['FBC'], { FBC: 'Full blood count' }), [count]);
  expect(lines).toMatchObject([
    {
      key: '0.hb',
      testName: 'Haemoglobin',
      panel: 'Full blood count',
      unit: 'g/dL',
      referenceRange: 'from 11.5',
      critLow: 7,
    },
    { key: '0.plt', testName: 'Platelets', unit: '', referenceRange: '' },
  ]);
  // The new lines carry the id of their record, so a second pairing gives both to it; matching by
  // name would take only one.
  expect([...pairResults(lines, [count]).values()].flat()).toHaveLength(2);
});

test('what was saved of this sample is filled in, never what was found in one that was refused', () => {
  const result = (unit: string) =>
    testFindingsOf({
      id: 'r',
      test: { testCode: 'K', fieldDefinitions: [{ fieldName: 'result', unit: 'mmol/L' }] },
      values: { result: 4.2 },
      fieldFlags: { result: { unit } },
      resultedAt: '2026-12-30T10:00:00Z',
    });
  // The record was found at 10:00. A sample taken at 09:00 gets its value; one taken at 11:00, or
  // at an unknown time, does not.
  const valueAt = (taken: string) => withResults([line({})], [result('mmol/L')], taken)[0]!.value;
  expect(['2026-12-30T09:00:00Z', '2026-12-30T11:00:00Z', ''].map(valueAt)).toEqual(['4.2', '', '']);
  // The laboratory measures in another unit since: the same number would be another value.
  const [changed] = withResults([line({})], [result('mg/dL')], '2026-12-30T09:00:00Z');
  expect(changed).toMatchObject({ value: '', formerly: '4.2 mg/dL', unit: 'mmol/L' });
});

test('what was found while a control had failed is measured again, and saved also where it comes to the same', () => {
  // The record names no test, so it meets the single line by place. Its equipmentId matters:
  // without a named instrument, doubtedAt would not be set.
  const found = (resultedAt: string, failedControl = 'Potassium') =>
    testFindingsOf({ id: 'r', equipmentId: 'a', failedControl, values: { result: 4.2 }, resultedAt });
  const taken = '2026-12-30T09:00:00Z';
  const doubtful = found('2026-12-30T10:00:00Z');
  const [again] = withResults([line({})], [doubtful], taken);
  expect(again).toMatchObject({ value: '', formerly: expect.stringContaining('4.2') });
  // Values are compared as they would be sent, so 4.20 equals the doubted 4.2. The last case has
  // no doubtedAt and is therefore never doubted.
  const typed = (value: string) => isAsDoubted({ ...again!, value });
  expect([
    typed('4.2'),
    typed('4.20'),
    typed('4.6'),
    isAsDoubted(line({ value: '4.2', held: '4.2' })),
  ]).toEqual([...[true, true, false, false]]);
  const sent = valuesOf([{ ...again!, value: '4.2' }]);
  const isThere = (now: typeof doubtful) => isHeld(now, sent, taken, again!.doubtedAt);
  // The record still has the hour of the doubted finding, so it doesn't count as held even though
  // the value is the same.
  expect(isThere(doubtful)).toBe(false);
  // The form has sent it and is pressed once more: a later hour would make it a measurement after the good control.
  const flags = { fieldFlags: sent.fieldFlags, failedControl: 'Potassium', values: { result: 4.2 } };
  // The control is still marked as failed, but 11:00 differs from the doubted 10:00, so value and
  // flags are compared and found equal.
  expect(isThere(testFindingsOf({ id: 'r', ...flags, resultedAt: '2026-12-30T11:00:00Z' }))).toBe(true);
});
