/*
 * Feeds raw visits under differing field names straight to emergencyVisitOf and compares the
 * records that come out. The last two tests look at single derived fields: complaint, department
 * and name.
 */
import { expect, test } from 'vitest';
import { emergencyVisitOf } from './emergencyVisit';

test.each([
  { id: 'v1', patientId: 'p1', patientName: 'Grace Kuman', priority: 'level_2', arrivalDate: '2026-01-01' },
  { _id: 'v1', patient: { _id: 'p1', name: 'Grace Kuman' }, priority: 'LEVEL_2', createdAt: '2026-01-01' },
  // As it waits on this device after a quick registration.
  {
    emergencyId: 'v1',
    patientId: 'p1',
    firstName: 'Grace',
    lastName: 'Kuman',
    triageLevel: 'level_2',
    _createdAt: '2026-01-01',
  },
])('one visit reads alike under every name: %j', sent => {
  // The status goes in as 'Arrived' and one priority as 'LEVEL_2'; both must come out in lower
  // case, so codes can be compared whatever case was sent.
  expect(emergencyVisitOf({ status: 'Arrived', ...sent })).toMatchObject({
    _id: 'v1',
    patientId: 'p1',
    patientName: 'Grace Kuman',
    priority: 'level_2',
    arrivalDate: '2026-01-01',
    status: 'arrived',
  });
});

test('what was written down at the door stands behind what was chosen', () => {
  const chosen = { id: 'v1', chiefComplaint: 'Chest pain' };
  const typed = { ...chosen, presentingSymptoms: 'Crushing, sweating' };
  expect([chosen, typed].map(each => emergencyVisitOf(each).chiefComplaint)).toEqual([
    'Chest pain',
    'Chest pain: Crushing, sweating',
  ]);
  // The department is what remains once ': Crushing, sweating' is cut off the end of the notes.
  // Without notes there is nothing to cut, so the first two stay empty.
  const notes = 'Surgery: Crushing, sweating';
  expect([chosen, typed, { ...typed, notes }].map(each => emergencyVisitOf(each).meantFor)).toEqual([
    '',
    '',
    'Surgery',
  ]);
});

test('somebody whom nobody knows is not nameless in the list', () => {
  expect(emergencyVisitOf({ id: 'v1', unidentified: true }).patientName).toBe('Unidentified person');
});
