import { expect, test } from 'vitest';
import type { DepartmentEvent, DepartmentMember } from '../../services/workspace/people';
import { accessActionTone, actionOf, clinicianOf, concerned, memberNames, membershipTone } from './logRules';

const event = (fields: Partial<DepartmentEvent>) =>
  ({
    action: 'view',
    resource: '',
    who: 'Ann Dov',
    patientName: '',
    clinician: '',
    clinicianId: '',
    ...fields,
  }) as DepartmentEvent;

test.each([
  ['breakglass_view', 'warning'],
  ['void_entry', 'critical'],
  ['readmit', 'neutral'],
])('the action %s has the colour %s', (action, color) => {
  expect(accessActionTone(action)).toBe(color);
});

test('somebody who is let in again is no removal', () => {
  expect(['member_reactivated', 'member_removed', 'access_changed'].map(membershipTone)).toEqual([
    'neutral',
    'critical',
    'neutral',
  ]);
});

test('whoever signs in concerns themselves; an event without a patient concerns what it was done with', () => {
  expect(concerned(event({ action: 'login' }))).toBe('Ann Dov');
  expect(concerned(event({ patientName: 'Kila Wari', resource: 'Enrolment' }))).toBe('Kila Wari');
  expect(concerned(event({ resource: 'risk_factors' }))).toBe('Risk factors');
  expect(concerned(event({}))).toBe('—');
});

test('of a care team it says who was assigned, also when only their account is known', () => {
  const people = memberNames([{ userId: 'u1', displayName: 'Dr Mea', role: 'doctor' } as DepartmentMember]);
  const assigned = event({ action: 'create', resource: 'Care Team' });
  expect(actionOf(assigned).text).toBe('Assigned');
  expect(actionOf({ ...assigned, action: 'delete' }).text).toBe('Unassigned');
  expect(clinicianOf({ ...assigned, clinicianId: 'u1' }, people)).toBe('Dr Mea');
  expect(clinicianOf(assigned, people)).toBe('Clinician');
});
