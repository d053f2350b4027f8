import { type Account, roleName } from '#servers/kit/accounts';
import type { Call } from '#servers/kit/routes';

interface Policy {
  loginAlertEnabled?: boolean;
  require2faRoles: string[];
}

export const policyOf = (call: Call) => {
  const [policy] = call.table<Policy>('security-policy').all();
  return policy ?? call.table<Policy>('security-policy').add({ require2faRoles: [], sessionTtlMinutes: 30 });
};

/** Whether somebody signs in with a code: they want it so, or their role has to. */
export const needsCode = (call: Call, account: Account): boolean =>
  account.twoStep ||
  account.roles.some(role => policyOf(call).require2faRoles.some(each => roleName(each) === roleName(role)));
