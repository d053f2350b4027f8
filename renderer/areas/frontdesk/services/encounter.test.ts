/*
 * Checks that encounterOf brings the differing field names of encounters to one shape, and that
 * isOpenEncounter judges the status of that shape.
 */
import { expect, test } from 'vitest';
import { encounterOf, isOpenEncounter } from './encounter';

// In the last row "follow_up" matches neither the ward words nor the emergency words, so the type
// falls through to OPD.
test.each([
  [{ type: 'IPD', admissionNumber: 'A1', admissionDate: '2026-03-01T08:00:00Z' }, 'IPD'],
  [{ encounterType: 'inpatient', number: 'A1', startedAt: '2026-03-01T08:00:00Z' }, 'IPD'],
  [{ type: 'EMERGENCY', visitNumber: 'A1', arrivalDate: '2026-03-01T08:00:00Z' }, 'ED'],
  [{ visitType: 'follow_up', opdNumber: 'A1', visitDate: '2026-03-01T08:00:00Z' }, 'OPD'],
])('%j reads as %s, with its number and its beginning', (sent, type) => {
  expect(encounterOf(sent)).toMatchObject({ type, number: 'A1', startedAt: '2026-03-01T08:00:00Z' });
});

// The second row has no identifier in a text field, so it must come from the nested record's _id.
test.each([
  [{ doctorId: 'u1', doctorName: 'Mary Kila' }],
  [{ attendingDoctor: { _id: 'u1', firstName: 'Mary', lastName: 'Kila' } }],
  [{ clinicianId: 'u1', clinician: { name: 'Mary Kila' } }],
])('whoever is responsible is found in %j', sent => {
  expect(encounterOf(sent)).toMatchObject({ doctorId: 'u1', doctorName: 'Mary Kila' });
});

test('a doctor who is sent as a name has no identifier, and what has ended is not open', () => {
  // A doctor sent as text is no record, so only the name is filled from it.
  const visit = encounterOf({ _id: 'v1', doctor: 'Mary Kila', status: 'Completed' });
  expect(visit).toMatchObject({ _id: 'v1', doctorId: '', doctorName: 'Mary Kila', status: 'completed' });
  // "Active" counts as open because the reader puts the status in lower case before it is
  // compared.
  expect([visit, encounterOf({ status: 'Active' })].map(isOpenEncounter)).toEqual([false, true]);
});
