import { expect, test } from 'vitest';
import type { Arrival } from '../shared/usePageSignIn';
import { isAwaited } from './administratorAdmission';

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
