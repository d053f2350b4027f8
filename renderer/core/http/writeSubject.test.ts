import { expect, test } from 'vitest';
import { subjectOf } from './writeSubject';

test('an admission that names only a visit still says whose it is', () => {
  const write = {
    ...{ endpoint: '/inpatient/admissions/from-outpatient', operation: 'create' as const },
    ...{ collection: 'admissions', itemId: null, data: { encounterId: 'visit 1', bedId: 'bed 17' } },
  };
  const shown = { patientName: 'Grace Kuman', officerName: 'Rose Kila' };
  expect(subjectOf({ ...write, shown })).toMatchObject({
    person: 'Grace Kuman',
    action: 'Admission to a ward',
  });
});
