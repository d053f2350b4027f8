/*
 * Checks the DHIS2 rules with a fixed day, so the outcome doesn't depend on when the tests run. It
 * covers how months are read, what a mapping needs, which addresses are accepted and which answers
 * count as empty settings.
 */
import { expect, test } from 'vitest';
import { dhis2ConfigOf } from '../services/codeSetRecords';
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
  // The data element is only a space, which counts as missing. The empty combo is left out of the
  // finished mapping.
  const typed = { icdCode: ' A09 ', dataElementUid: ' ', categoryOptionComboUid: '' };
  expect(typedMapping(typed)).toBeUndefined();
  expect(typedMapping({ ...typed, dataElementUid: 'x1' })).toEqual({ icdCode: 'A09', dataElementUid: 'x1' });
  expect([addressProblem(''), addressProblem('https://a.example/api')]).toEqual([undefined, undefined]);
  expect(addressProblem('http://a.example')).toBeTruthy();
});

test('settings that cannot be read are no empty ones, which would be saved over them', () => {
  const none = { dhis2Url: '', username: '', orgUnitId: '' };
  expect([{ success: true, data: {} }, null].map(dhis2ConfigOf)).toEqual([none, none]);
  // Each of these is an answer without readable settings, so it must throw.
  for (const answer of ['<html>', [1], { data: 'busy' }]) expect(() => dhis2ConfigOf(answer)).toThrow();
});
