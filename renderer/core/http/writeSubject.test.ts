import { expect, test } from 'vitest';
import { subjectOf } from './writeSubject';

test('an admission that names only a visit still says whose it is', () => {
  const write = {
    endpoint: '/inpatient/admissions/from-outpatient',
    operation: 'create' as const,
    collection: 'admissions',
    itemId: null,
    data: { encounterId: 'visit 1', bedId: 'bed 17' },
  };
  const shown = { patientName: 'Grace Kuman', officerName: 'Rose Kila' };
  expect(subjectOf({ ...write, shown })).toMatchObject({
    person: 'Grace Kuman',
    action: 'Admission to a ward',
  });
});

test.each([
  ['/maintenance/inspections/7f3a/start', 'Inspection started'],
  ['/catering/meals/2026-12-31.lunch/wards/w1/dispatch', 'Meal sent to a ward'],
  ['/tasks/7f3a/start', 'Start'],
])('%s is "%s" to whoever finds it under "Not saved"', (endpoint, action) => {
  const write = { operation: 'update' as const, collection: 'c', itemId: '7f3a', data: {} };
  expect(subjectOf({ ...write, endpoint })).toMatchObject({ action });
});
