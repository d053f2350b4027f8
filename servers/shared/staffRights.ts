import { isAdmin, roleName } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Leave } from '../sample/leave';
import type { Department } from '../sample/places';
import { accessIn } from './departmentAccess';
import { holdsRight, needRight } from './rights';
import { staffNamed } from './staffPerson';

/** Whoever changes a colleague's role could give themselves any right: the front desk only looks staff up. */
export function needStaffRight(call: Call, action: 'create' | 'update'): void {
  const isOnlyDesk = !isAdmin(call.user) && call.user.roles.every(role => roleName(role) === 'receptionist');
  const says =
    action === 'create' ? 'You are not allowed to add staff' : 'You are not allowed to change staff records';
  if (isOnlyDesk) refuse(403, says, { code: 'NO_RIGHT' });
  needRight(call, 'staff', action, says);
}

/** Whoever runs a department records the leave of its people. */
export function runsDepartmentOf(call: Call, departmentId: unknown): boolean {
  const department = call.table<Department>('ehr:departments').get(departmentId);
  return Boolean(department && accessIn(call, department).canManageMembers);
}

/** When somebody is away is for all colleagues; why, and how ill they are, for themselves and whoever plans their shifts. */
export function leaveAsRead(call: Call, leave: Leave): Leave {
  const person = staffNamed(call, leave.staffId);
  const isTheirs = person?.userId === call.user._id;
  if (isTheirs || holdsRight(call, 'roster:assign') || runsDepartmentOf(call, person?.departmentId))
    return leave;
  const { reason, leaveType, reviewNotes, ...known } = leave;
  return known;
}
