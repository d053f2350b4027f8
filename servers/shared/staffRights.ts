import { isAdmin, roleName } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import { needRight } from './rights';

/** Whoever changes a colleague's role could give themselves any right: the front desk only looks staff up. */
export function needStaffRight(call: Call, action: 'create' | 'update'): void {
  const isOnlyDesk = !isAdmin(call.user) && call.user.roles.every(role => roleName(role) === 'receptionist');
  const says =
    action === 'create' ? 'You are not allowed to add staff' : 'You are not allowed to change staff records';
  if (isOnlyDesk) refuse(403, says, { code: 'NO_RIGHT' });
  needRight(call, 'staff', action, says);
}
