import { type Account, roleName } from '#servers/kit/accounts';
import type { Call } from '#servers/kit/routes';

interface Policy {
  loginAlertEnabled?: boolean;
  require2faRoles: string[];
  passwordPolicy?: { expiresAfterDays?: number };
}

const DAY = 86_400_000;
const REMINDED_DAYS = 14;

export const policyOf = (call: Call) => {
  const [policy] = call.table<Policy>('security-policy').all();
  return policy ?? call.table<Policy>('security-policy').add({ require2faRoles: [], sessionTtlMinutes: 30 });
};

/** Until when a password holds that is chosen now; nothing where it never runs out. */
export function passwordDueAt(call: Call): string | undefined {
  const days = policyOf(call).passwordPolicy?.expiresAfterDays;
  return days ? new Date(Date.now() + days * DAY).toISOString() : undefined;
}

/** Reminds somebody, beside an answer, of a password that runs out soon. */
export function passwordReminder({ user }: Call): Record<string, string> {
  const dueAt = String(user.passwordDueAt ?? '');
  if (!dueAt || Date.parse(dueAt) > Date.now() + REMINDED_DAYS * DAY) return {};
  return { 'x-password-rotation-required': 'true', 'x-password-rotation-due-at': dueAt };
}

/** Whether somebody signs in with a code: they want it so, or their role has to. */
export const needsCode = (call: Call, account: Account): boolean =>
  account.twoStep ||
  account.roles.some(role => policyOf(call).require2faRoles.some(each => roleName(each) === roleName(role)));
