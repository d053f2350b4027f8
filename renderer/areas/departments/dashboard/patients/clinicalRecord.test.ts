/*
 * Checks the texts that rowsOf makes of raw immunisation and imaging records.
 */
import { expect, test } from 'vitest';
import { IMAGING, IMMUNISATION, rowsOf } from './clinicalRecord';

test('a vaccination names its dose of the series and its lot', () => {
  // The record has no id, so its position, 0, becomes the key.
  const [row] = rowsOf(
    [{ vaccineName: 'BCG', doseNumber: 2, seriesTotal: 3, lotNumber: 'A1' }],
    IMMUNISATION,
  );
  expect(row).toMatchObject({ key: '0', title: 'BCG', detail: 'Dose 2/3 · Lot A1', meta: '' });
});

test('only what is not routine has a priority to show', () => {
  // Only the bare word is dropped, in whatever case; "routine follow-up" says more and stays.
  const priorities = ['ROUTINE', 'routine follow-up', 'urgent', undefined];
  const rows = rowsOf(
    priorities.map(priority => ({ modality: 'CT', bodyPart: 'Head', priority })),
    IMAGING,
  );
  expect(rows.map(({ meta }) => meta)).toEqual(['', 'Priority: routine follow-up', 'Priority: urgent', '']);
  expect(rows[0]?.title).toBe('CT Head');
});
