import type { OnShiftRow } from '#areas/staff/services/onShift';
import type { StaffMember } from '#areas/staff/services/staffMember';
import { resolveDayShift, todayDayKey } from '#areas/staff/services/weeklyHours';
import { formatTime } from '#core/kit/dates';
import type { DepartmentMember } from '../../services/workspace/people';

/** Somebody of the department: as the directory knows them, whether they work now, and what they may see here. */
export interface Colleague extends StaffMember {
  now?: OnShiftRow;
  /** False while nobody knows who is at work, or who may use the workspace. */
  isNowKnown?: boolean;
  areMembersKnown?: boolean;
  member?: DepartmentMember;
}

export const isAdmin = ({ member }: Colleague): boolean => member?.memberRole === 'department_admin';

/** "07:00–15:00", "07:00–??:??", or that they are not here: the usual hours hold on the usual days. */
export function shiftText(colleague: Colleague, { key, index } = todayDayKey()): string {
  const { now, startTime, endTime } = colleague;
  const from = now?.startTime || startTime;
  const isOff = !now?.startTime && resolveDayShift(undefined, colleague, key, index).code === 'off';
  if (!from || isOff) return 'Not on shift';
  return `${formatTime(from, '??:??')}–${formatTime(now?.endTime || endTime, '??:??')}`;
}

/** What the workspace is to them, for those who have no patients of their own to count. */
export function accessText(colleague: Colleague): string {
  if (/doctor|physician|nurse/i.test(colleague.role)) return 'Works in this department';
  if (colleague.areMembersKnown === false) return '—';
  if (isAdmin(colleague)) return 'Department admin';
  return colleague.member ? 'Dashboard access granted' : 'No dashboard access';
}
