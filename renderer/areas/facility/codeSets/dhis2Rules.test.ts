import { expect, test } from 'vitest';
import { addressProblem, reportMonth, typedMapping } from './dhis2Rules';

test.each([
  ['202611', { name: 'November 2026', state: 'over' }],
  ['202612', { name: 'December 2026', state: 'running' }],
  ['202701', { name: 'January 2027', state: 'to come' }],
  ['202613', undefined],
  ['2026-1', undefined],
])('%s on the last day of 2026', (period, month) => {
  expect(reportMonth(period, '2026-12-31')).toEqual(month);
});

test('a mapping needs a code and a data element', () => {
  const typed = { icdCode: ' A09 ', dataElementUid: ' ', categoryOptionComboUid: '' };
  expect(typedMapping(typed)).toBeUndefined();
  expect(typedMapping({ ...typed, dataElementUid: 'x1' })).toEqual({ icdCode: 'A09', dataElementUid: 'x1' });
  expect([addressProblem(''), addressProblem('https://a.example/api')]).toEqual([undefined, undefined]);
  expect(addressProblem('http://a.example')).toBeTruthy();
});
