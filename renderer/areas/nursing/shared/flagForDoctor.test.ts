import { expect, test } from 'vitest';
import { careAssignmentOf } from '#areas/patients/services/careAssignment';
import { searchDoctors, treatingDoctors } from './doctorContacts';
import { summarizeFlag } from './flagForDoctor';

test('each doctor of the care team stands once, the primary one first', () => {
  const row = (doctorId: string, doctorName: string, more: object) =>
    careAssignmentOf({ doctorId, doctorName, ...more });
  const team = treatingDoctors([
    row('n1', 'Ruth Morea', { role: 'nurse' }),
    row('d1', 'Ada Smith', { isImplicit: true, departmentName: 'Surgery' }),
    row('d2', 'Zoe Ravu', { role: 'Primary', departmentName: 'Medicine' }),
    row('d1', 'Ada Smith', { role: 'consulting', departmentName: 'Medicine' }),
    row('d2', 'Zoe Ravu', { role: 'consulting' }),
  ]);
  expect(team.map(({ name, role, isImplicit, department }) => [name, role, isImplicit, department])).toEqual([
    ['Zoe Ravu', 'primary', false, 'Medicine'],
    ['Ada Smith', 'consulting', false, 'Surgery, Medicine'],
  ]);
});

test('a doctor keeps their name when only a specialty is nested', () => {
  const row = {
    _id: 's1',
    userId: 'u1',
    firstName: 'Ada',
    lastName: 'Smith',
    doctor: { specialization: 'Cardiology' },
  };
  const [contact] = treatingDoctors([careAssignmentOf(row)]);
  expect(contact).toMatchObject({ id: 'u1', name: 'Ada Smith', specialization: 'Cardiology' });
  expect(searchDoctors([contact!], 'card smith')).toHaveLength(1);
  expect(searchDoctors([contact!], 'card jones')).toHaveLength(0);
  expect(searchDoctors([contact!], ' ')).toHaveLength(0);
});

test.each([
  [[], 'error', 'Nobody was selected, so nothing was sent.'],
  [[true], 'success', 'Flag sent to Dr 0.'],
  [[true, true], 'success', 'Flag sent to 2 doctors.'],
  [[true, false, true], 'partial', 'Sent to 2 of 3. Could not reach Dr 1 — contact them another way.'],
  [[false], 'error', 'Could not reach Dr 0. Nothing was sent.'],
  [[false, false], 'error', 'Could not reach any of them (Dr 0, Dr 1). Nothing was sent.'],
])('sent to %o', (outcomes, level, message) => {
  const results = outcomes.map((ok, at) => ({ name: `Dr ${at}`, ok }));
  expect(summarizeFlag(results)).toEqual({ level, message });
});

test('whoever got no alert has to be called', () => {
  const results = [{ name: 'Dr 0', ok: true, isUnalerted: true }];
  expect(summarizeFlag(results)).toEqual({
    level: 'partial',
    message: 'Only a message was sent to Dr 0: call them.',
  });
});
