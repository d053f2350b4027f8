/*
 * Pins how a department's head is looked up among doctors and staff, and when a name the
 * department already has keeps the looked-up person out.
 */
import { expect, test } from 'vitest';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import { departmentOf } from '../services/department';
import { leadersById, withHead } from './headRules';

test('a head whom the server does not name is known by the account or the record, and nobody by another’s', () => {
  const leaders = leadersById(
    [staffMemberOf({ _id: 'd1', name: 'Drew Oala', specialization: 'Surgery' })],
    [staffMemberOf({ _id: 's1', userId: 'u1', name: 'Rita Kop', role: 'Department Admin' })],
  );
  const head = (fields: object) => withHead(departmentOf({ _id: 'x', ...fields }), leaders);
  // u1 is an account and d1 a doctor's record. The Head of Department is tried first, so Rita Kop
  // wins over the doctor.
  expect(head({ headOfDepartmentId: 'u1', headDoctorId: 'd1' })).toMatchObject({
    headName: 'Rita Kop',
    headAbout: 'Department Admin',
  });
  expect(head({ headDoctorId: 'd1' })).toMatchObject({ headName: 'Drew Oala', headAbout: 'Surgery' });
  // The identifier leads to Drew Oala but the department names Ana Low, so his specialty must not
  // appear beside her name.
  expect(head({ headOfDepartmentName: 'Ana Low', headDoctorId: 'd1' }).headAbout).toBeUndefined();
});
