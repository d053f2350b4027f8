import { accountOf, staffMemberOf } from '#areas/staff/services/staffMember';
import type { Fields } from '#core/kit/answers';

/** A doctor as the assignment step lists them. */
export interface DoctorRow {
  _id: string;
  userId: string;
  name: string;
  subtitle: string;
  departmentName: string;
  departmentId: string;
  avatar?: string;
}

/** Whether somebody works at the facility; one who names none may work anywhere. */
export function worksAt(person: Fields, facilityId: string | null | undefined): boolean {
  const { facilityIds } = staffMemberOf(person);
  return !facilityId || facilityIds.length === 0 || facilityIds.includes(facilityId);
}

export function doctorRow(doctor: Fields): DoctorRow {
  const person = staffMemberOf(doctor);
  return {
    _id: person._id,
    userId: accountOf(person),
    name: person.name || 'Unknown doctor',
    subtitle: person.specialization || person.title || 'N/A',
    departmentName: person.department,
    departmentId: person.departmentId,
    avatar: person.profilePicture || undefined,
  };
}
