/*
 * Defines the answers of the administrator step, their starting values and the check that they
 * must pass. The check names one problem at a time, taken from an ordered list of conditions.
 */
import { checkPasswordRules } from '#core/session/sessionStore';
import { validateUsername } from '../services/usernameRules';
import { firstProblem, isBlank, type Problem } from './facilityRules';

/** The first administrator of a new facility, and its first preferences. */
export interface AdminAccountValues {
  adminFirstName: string;
  adminLastName: string;
  adminUsername: string;
  password: string;
  confirmPassword: string;
  currency: string;
  /**
   * May be text as well as a number, so convert it before calculating.
   */
  taxRate: number | string;
  require2FA: boolean;
  [more: string]: unknown;
}

export const emptyAccount: AdminAccountValues = {
  adminFirstName: '',
  adminLastName: '',
  adminUsername: '',
  password: '',
  confirmPassword: '',
  currency: 'USD',
  taxRate: 0,
  require2FA: false,
};

/** What keeps the account from being created, in the order of its fields. */
export function validateAdminAccount(values: AdminAccountValues, label: string): Problem | undefined {
  const { adminUsername, password, confirmPassword } = values;
  // Undefined means that the name is fine; otherwise this is the message to show.
  const inUsername = validateUsername(adminUsername);
  // The order of the list matters. An empty password is reported as missing before its unmet rules
  // are listed, and an empty confirmation before it is called a mismatch.
  const unmet = checkPasswordRules(password);
  return firstProblem([
    ['adminFirstName', isBlank(values.adminFirstName), `${label} first name is required.`],
    ['adminLastName', isBlank(values.adminLastName), `${label} last name is required.`],
    ['adminUsername', inUsername !== undefined, inUsername ?? ''],
    ['password', password === '', 'Password is required.'],
    ['password', unmet.length > 0, `Password must have: ${unmet.join(', ')}`],
    ['confirmPassword', confirmPassword === '', 'Please confirm your password.'],
    ['confirmPassword', confirmPassword !== password, 'Passwords do not match.'],
  ]);
}
