/*
 * Checks which page a user's roles lead to once their names are normalised.
 */
import { expect, test } from 'vitest';
import { orderedRolesOf, ROLE_DASHBOARD_ROUTES } from './roleRouting';

/**
 * The first role with a route wins: 'admin' has none, so 'Doctor' decides before 'nurse'.
 */
const pageOf = (user: { role?: string; roles?: unknown[] }) =>
  orderedRolesOf(user)
    .map(role => ROLE_DASHBOARD_ROUTES.get(role)?.window)
    .find(Boolean);

// `constructor` finds nothing because the routes are a Map; a plain object would answer with an
// inherited member.
test.each([
  [{ roles: [' Head-Nurse'] }, 'nurse'],
  [{ role: 'admin', roles: ['admin', { name: 'Doctor' }, 'nurse'] }, 'doctor'],
  [{ role: 'LAB SCIENTIST' }, 'laboratory'],
  [{ role: 'Lab Receptionist' }, 'laboratory'],
  [{ roles: ['surveillance_service'] }, 'laboratory'],
  [{ role: 'Catering   Supervisor' }, 'catering'],
  [{ role: 'Senior Pharmacist' }, 'pharmacy'],
  [{ role: 'receptionist', roles: ['receptionist'] }, undefined],
  [{ role: 'constructor' }, undefined],
])('%j works on the page %s', (user, page) => {
  expect(pageOf(user)).toBe(page);
});
