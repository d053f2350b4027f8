import { accountOf, staffMemberOf } from '#areas/staff/services/staffMember';
import { type Fields, idOf } from '#core/kit/answers';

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
export function worksAt(record: Fields, facilityId: string | null | undefined): boolean {
  if (!facilityId) return true;
  const own = idOf(record.facilityId) || idOf(record.facility);
  const lists = [record.facilities, record.assignedFacilities, record.facilityIds].filter(Array.isArray);
  if (!own && lists.every(list => list.length === 0)) return true;
  return own === facilityId || lists.flat().some(each => idOf(each) === facilityId);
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
