import { expect, test } from 'vitest';
import { normalizeStaffRole, roleColor, roleQuery } from './directoryRules';

test.each([
  ['', '', undefined],
  ['Nurse', 'Hospital', 'Nurse,Head Nurse'],
  ['Lab Receptionist', '', null],
  ['', 'Laboratory', 'Lab Admin,Lab Scientist,Pathologist,Lab Technician,Phlebotomist'],
])('"%s" of "%s" asks for %s', (role, group, query) => expect(roleQuery(role, group)).toBe(query));

test.each([
  ['Head Nurse', 'Nurse', 'good'],
  ['lab_tech', 'Lab Technician', 'cyan'],
  ['Lab Admin', 'Lab Admin', 'cyan'],
  ['Department Admin', 'Admin', 'indigo'],
  ['Billing Officer', 'Support Staff', 'neutral'],
  ['', 'Support Staff', 'neutral'],
])('%s is shown as %s', (role, label, color) => {
  expect([normalizeStaffRole(role), roleColor(label)]).toEqual([label, color]);
});
