import { statedAge } from '#core/display/ages';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

/** A doctor as the assignment step lists them. */
export interface DoctorRow {
  /** The number that staff know the doctor by. */
  id: string;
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

const shortId = (id: string) => (id.length > 12 ? id.slice(0, 8).toUpperCase() : id);

export function doctorRow(doctor: Fields): DoctorRow {
  const _id = idOf(doctor);
  const department = isRecord(doctor.department) ? doctor.department : undefined;
  return {
    id:
      asText(firstOf(doctor.employeeId, doctor.employeeNumber, doctor.staffNumber)) ||
      shortId(asText(doctor.veltoId) || _id),
    _id,
    userId: idOf(doctor.userId) || _id,
    name: getUserDisplayName(doctor, 'Unknown doctor'),
    subtitle:
      asText(firstOf(doctor.specialization, doctor.specialty, doctor.title)) ||
      statedAge(doctor.age) ||
      'N/A',
    departmentName: asText(firstOf(department?.name, doctor.departmentName, doctor.department)),
    departmentId: idOf(department ?? doctor.departmentId),
    avatar: asText(firstOf(doctor.avatar, doctor.profilePhoto, doctor.profilePicture)) || undefined,
  };
}
