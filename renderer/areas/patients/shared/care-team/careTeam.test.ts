/*
 * Checks the care team rules on small hand-made records. Most records pass through
 * `careAssignmentOf` or `staffMemberOf` first, so the expectations cover the reading of raw
 * answers together with the rules. The newborn lookup gets stub services and needs no server.
 */
import { expect, test } from 'vitest';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import type { Fields } from '#core/kit/answers';
import { careAssignmentOf } from '../../services/careAssignment';
import {
  assignedSinceText,
  careMemberName,
  careTeamRole,
  doctorOptionList,
  primaryCareTeamDoctor,
  resolveNewbornAttendingDoctors,
} from './careTeamRules';
import { worksAs } from './clinicianRoles';

// The inner doctor's name goes before that of the account around it; in the last case the inner
// record holds only a specialization, so the outer name serves.
test.each([
  [{ doctor: { firstName: 'A', doctor: { firstName: 'Ila', lastName: 'Moi' } } }, 'Ila Moi'],
  [{ doctor: { nurse: { firstName: 'Rose' } } }, 'Rose'],
  [{ doctor: { email: 'x@y.example' } }, 'x@y.example'],
  [{ doctor: {} }, 'Unknown'],
  [{ doctorName: 'Dr. Low' }, 'Dr. Low'],
  [{ doctor: { firstName: 'Ada', lastName: 'Smith', doctor: { specialization: 'Surgery' } } }, 'Ada Smith'],
])('a member is named by %j', (member, name) => {
  expect(careMemberName(careAssignmentOf({ id: '1', ...member }))).toBe(name);
});

test.each([
  [0, 'Today'],
  [1, 'Yesterday'],
  [6, '6d ago'],
  [7, '1w ago'],
  [29, '4w ago'],
  [30, '05 Mar 2026'],
])('since %i days reads "%s"', (days, text) => {
  // Now is passed in as start plus whole days, so the clock plays no part: 29 days give floor(29 /
  // 7) = 4 weeks, and from 30 on the start date shows.
  const start = new Date(2026, 2, 5, 9);
  expect(assignedSinceText(start.toISOString(), start.getTime() + days * 86_400_000)).toBe(text);
});

test('a member without a role is the primary doctor; unknown roles keep their code', () => {
  expect(careTeamRole(undefined).label).toBe('Primary');
  expect(careTeamRole('resident')).toEqual({ label: 'resident', color: '#64748B' });
  const active = [
    { id: '1', role: 'nurse', doctorId: 'n', doctor: { firstName: 'Rose' } },
    { id: '2', doctorId: 'd', doctor: { firstName: 'Ila', lastName: 'Moi' } },
  ];
  // The nurse stands first in the list but is passed over. The team is found with and without a
  // `data` wrapper.
  expect(primaryCareTeamDoctor({ data: { active } })).toEqual({ id: 'd', name: 'Ila Moi' });
  expect(primaryCareTeamDoctor({ active: [active[0]] })).toBeNull();
});

test('doctors to choose from: each user once, by name', () => {
  const doctors = [
    { user: { _id: 'b' }, name: 'Zoe' },
    { userId: 'a', firstName: 'Adam', lastName: 'Kila' },
    { user: 'b', name: 'Zoe again' },
    { name: 'Nobody' },
  ];
  // User b comes as an object and as a plain id; the first entry wins. Nobody has no id and drops
  // out.
  expect(doctorOptionList(doctors.map(staffMemberOf))).toEqual([
    { id: 'a', name: 'Adam Kila' },
    { id: 'b', name: 'Zoe' },
  ]);
});

test('newborns get the doctor of their own birth, and one failure costs only one of them', async () => {
  const births: Record<string, Fields> = {
    one: { attendingClinicianId: 'd1' },
    two: { attendingClinicianId: 'd2', attendingClinician: { name: 'Dr. Away' } },
  };
  const services = {
    getDoctors: async () => ({ data: { doctors: [{ userId: 'd1', name: 'Dr. Here' }] } }),
    searchChildren: async ({ search }: { search: string }) => {
      if (search === 'lost') throw new Error('no answer');
      // The first row belongs to another child, with birth two. Taking it without comparing
      // `patientId` would give patient one the doctor d2.
      return [
        { patientId: `${search}x`, birthRegistryId: 'two' },
        { patientId: search, birthRegistryId: search },
      ];
    },
    getBirth: async (id: string) => ({ data: births[id] }),
  };
  const rows = [{ id: 'one' }, { id: 'two' }, { id: 'lost' }, { id: 'known', birthAttendingDoctor: 'Dr. K' }];
  const found = await resolveNewbornAttendingDoctors(rows, () => true, services);
  // The doctor d2 is not in the staff list, so the name comes from the birth record. The patient
  // "known" has a doctor already and is not looked up.
  expect([...found]).toEqual([
    ['one', { id: 'd1', name: 'Dr. Here' }],
    ['two', { id: 'd2', name: 'Dr. Away' }],
  ]);
  const failing = { ...services, getDoctors: () => Promise.reject(new Error('down')) };
  expect((await resolveNewbornAttendingDoctors(rows, () => true, failing)).size).toBe(0);
});

test.each([
  ['Head Nurse', 'Nurse'],
  ['midwife', 'Nurse'],
  ['Clinical Nurse Specialist', 'Nurse'],
  ['Physician', 'Doctor'],
  [{ name: 'senior_medical_officer' }, 'Doctor'],
  ['Receptionist', undefined],
])('who is a %j is found as %s', (role, wanted) => {
  // Both roles are tried, since "Clinical Nurse Specialist" also contains a doctor's word and must
  // still count as a nurse only.
  const found = (['Doctor', 'Nurse'] as const).filter(each => worksAs(role, each));
  expect(found).toEqual(wanted ? [wanted] : []);
});
