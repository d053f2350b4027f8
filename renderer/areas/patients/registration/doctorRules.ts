/*
 * Flattens a staff member into the row that the doctor list shows. `name` and `subtitle` fall back
 * with `||`, so an empty text counts as absent: without a specialization the title is shown.
 */
import { accountOf, type StaffMember } from '#areas/staff/services/staffMember';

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

export function doctorRow(person: StaffMember): DoctorRow {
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
