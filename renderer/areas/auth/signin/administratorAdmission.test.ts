import { expect, test } from 'vitest';
import { setSessionScope } from '#core/session/sessionStore';
import { firstAdminView } from '../shared/firstAdminView';
import type { Arrival } from '../shared/usePageSignIn';
import { isAwaited, worksInLaboratory } from './administratorAdmission';

const facility = {
  id: 'f1',
  orgType: 'clinic',
  name: 'Hill Clinic',
  administrators: ['Office@Hill.example', 'hilladmin'],
};
const arriving = (email: string, emailOrUsername = email): Arrival => ({
  how: 'password',
  emailOrUsername,
  user: { id: 'u', email, name: '', role: 'admin', roles: ['admin'] },
});

test.each([
  [arriving('office@hill.example'), true],
  [arriving('someone@hill.example', 'HillAdmin'), true],
  [arriving('grace@harbour.example', 'admin'), false],
])('only the administrator of the set-up takes its facility up', (arrival, awaited) => {
  expect(isAwaited(facility, arrival)).toBe(awaited);
  expect(isAwaited(undefined, arrival)).toBe(false);
});

test.each([
  ['hospital', 'hospital', false],
  ['laboratory', 'lab', true],
  ['', '', true],
])('who works in a %s and belongs to a laboratory too', (id, type, refused) => {
  localStorage.clear();
  setSessionScope('admin');
  if (id) localStorage.setItem('velto_facility_id_admin', id);
  localStorage.setItem('velto_facility_type_admin', type);
  const facilities = [
    { _id: 'hospital', organizationType: 'hospital' },
    { _id: 'laboratory', organizationType: 'lab' },
  ];
  expect(worksInLaboratory(facilities)).toBe(refused);
});

test.each([
  [['billing officer'], 'billing'],
  [['Billing Officer', 'receptionist'], 'dashboard'],
  [['receptionist'], 'dashboard'],
  [['platform admin'], 'levelAuthority'],
])('%j begins with %s', (roles, view) => {
  localStorage.clear();
  expect(firstAdminView({ id: 'u', email: '', name: '', role: roles[0]!, roles })).toBe(view);
});
