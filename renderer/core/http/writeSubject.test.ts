/*
 * Checks that a write is described by whom it concerns and what it does, even where its body names
 * nobody. The person comes from a name given beside the write or from owners noted earlier, so
 * noteOwners has to run before subjectOf; the action comes from the address.
 */
import { expect, test } from 'vitest';
import { noteOwners } from './owners';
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

// Identifiers drop out of the address and the last two words left pick the action: the meal's
// comes down to "wards/dispatch". "tasks/start" is no known step, so its last word stands alone.
test.each([
  ['/outpatient/visits/create-visit/new', 'Outpatient visit'],
  ['/maintenance/inspections/7f3a/start', 'Inspection started'],
  ['/catering/meals/2026-12-31.lunch/wards/w1/dispatch', 'Meal sent to a ward'],
  ['/tasks/7f3a/start', 'Start'],
])('%s is "%s" to whoever finds it under "Not saved"', (endpoint, action) => {
  const write = { operation: 'update' as const, collection: 'c', itemId: '7f3a', data: {} };
  expect(subjectOf({ ...write, endpoint })).toMatchObject({ action });
});

test('a step of a stay, or a value of a laboratory request, says whose it is once a list has named them', () => {
  const tom = { _id: 'p1', firstName: 'Tom', lastName: 'Gande' };
  noteOwners({ data: [{ _id: 'stay-1', patient: tom }], total: 1 });
  noteOwners({ _id: 'request-1', patientName: 'Rose Gavera', patientId: 'p2' });
  const write = { operation: 'update' as const, collection: 'c', data: {} };
  const discharge = { ...write, itemId: 'stay-1', endpoint: '/inpatient/admissions/stay-1/discharge' };
  expect(subjectOf(discharge)).toMatchObject({ person: 'Tom Gande', action: 'Discharge' });
  // The body is empty and no owner was noted for result-1; request-1, a segment of the address in
  // `read`, leads to Rose Gavera.
  const decidedOn = { read: '/laboratory/requests/request-1/results', facts: {} };
  const verify = { ...write, itemId: 'result-1', endpoint: '/laboratory/results/result-1/verify', decidedOn };
  expect(subjectOf(verify)).toMatchObject({ person: 'Rose Gavera', action: 'Laboratory result verified' });
});
