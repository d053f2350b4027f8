/*
 * Checks which roles a filter asks the server for and what a card calls a role.
 */
import { expect, test } from 'vitest';
import { normalizeStaffRole, roleQuery } from './directoryRules';

// undefined asks without a role, null means that nothing is asked at all, so the two must not be
// mixed up.
test.each([
  ['', '', undefined],
  ['Nurse', 'Hospital', 'Nurse,Head Nurse'],
  ['Lab Receptionist', '', null],
  ['', 'Laboratory', 'Lab Admin,Lab Scientist,Pathologist,Lab Technician,Phlebotomist'],
])('"%s" of "%s" asks for %s', (role, group, query) => expect(roleQuery(role, group)).toBe(query));

test.each([
  ['Head Nurse', 'Nurse'],
  ['lab_tech', 'Lab Technician'],
  ['Lab Admin', 'Lab Admin'],
  ['Department Admin', 'Admin'],
  ['Billing Officer', 'Support Staff'],
  ['', 'Support Staff'],
])('%s is shown as %s', (role, label) => expect(normalizeStaffRole(role)).toBe(label));
