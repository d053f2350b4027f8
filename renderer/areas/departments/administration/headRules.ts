import type { StaffMember } from '#areas/staff/services/staffMember';
import type { Department } from '../services/department';

interface Leader {
  name: string;
  /** Their specialty, else their role. */
  about: string;
}

/** A department with what is known of its head besides the name. */
export interface HeadedDepartment extends Department {
  headAbout?: string;
}

/** By the staff record and by the account: departments hold either. */
export function leadersById(
  doctors: readonly StaffMember[],
  staff: readonly StaffMember[],
): ReadonlyMap<string, Leader> {
  const found = new Map<string, Leader>();
  for (const { _id, name, specialization } of doctors)
    found.set(_id, { name, about: specialization || 'Clinical Lead / Senior Consultant' });
  for (const { _id, userId, name, specialization, role } of staff)
    for (const id of [_id, userId]) found.set(id, { name, about: specialization || role });
  found.delete('');
  return found;
}

/** Saved without a connection, a department knows only who leads it, not what they are called. */
export const isHeadUnnamed = ({ headName, headOfDepartmentId, headDoctorId }: Department): boolean =>
  !headName && Boolean(headOfDepartmentId || headDoctorId);

export function withHead(department: Department, leaders: ReadonlyMap<string, Leader>): HeadedDepartment {
  const { headName, headOfDepartmentId, headDoctorId } = department;
  const head = leaders.get(headOfDepartmentId) ?? leaders.get(headDoctorId);
  if (!head || (headName && headName !== head.name)) return department;
  return { ...department, headName: head.name, headAbout: head.about };
}
