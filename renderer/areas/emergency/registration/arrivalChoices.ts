/*
 * Loads the doctors and departments that an emergency registration can choose from. Each loader
 * asks its service first and turns to localCache when that throws; if the cache holds none either,
 * the first error goes on to the caller. Doctors from both sources pass through doctorChoices and
 * so come out in one shape, which doctorsOf then narrows to a chosen department without a further
 * request.
 */
import {
  type DepartmentRecord,
  departmentsOf,
  departmentsService,
} from '#areas/departments/services/departmentsService';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import {
  accountOf,
  hasRole,
  type StaffMember,
  staffMemberOf,
  worksAt,
} from '#areas/staff/services/staffMember';
import { localCache } from '#core/cache/localCache';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { lettersIn } from '#core/kit/words';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';

/** A doctor as the registration offers them. */
export interface DoctorChoice {
  value: string;
  label: string;
  departmentId: string;
  departmentName: string;
}

const choiceOf = (doctor: StaffMember): DoctorChoice => ({
  value: accountOf(doctor),
  label: [doctor.name, doctor.employeeId].filter(Boolean).join(' · '),
  departmentId: doctor.departmentId,
  departmentName: doctor.department,
});

function doctorChoices(doctors: readonly StaffMember[], facilityId = getFacilityId()): DoctorChoice[] {
  const here = doctors.filter(each => worksAt(each, facilityId));
  // Where no doctor works at this facility, all are offered instead of none. Whoever has no
  // account is dropped afterwards, even if that leaves the list empty.
  const choices = (here.length > 0 ? here : doctors).map(choiceOf).filter(({ value }) => value !== '');
  // Of two entries with one account the later wins but takes the earlier one's place: A1, B, A2
  // becomes A2, B.
  return [...new Map(choices.map(each => [each.value, each])).values()];
}

/**
 * Asked of cached staff alone; a specialization is enough where the role does not say doctor.
 */
const isDoctor = (person: StaffMember) => hasRole(person, 'doctor') || person.specialization !== '';

/** The doctors of this facility; without the server those whom this device knows. */
export async function loadDoctors(signal?: AbortSignal): Promise<DoctorChoice[]> {
  try {
    return doctorChoices(await doctorsService.getEverybody({}, signal));
  } catch (error) {
    const known = doctorChoices(
      localCache.getCollection<Fields>('staff').map(staffMemberOf).filter(isDoctor),
    );
    if (known.length === 0) throw error;
    return known;
  }
}

export async function loadDepartments(signal?: AbortSignal): Promise<DepartmentRecord[]> {
  try {
    return filterByFacility(
      departmentsOf(await departmentsService.getForNewWork(undefined, signal)),
      getFacilityId(),
    );
  } catch (error) {
    const known = localCache.getCollection<DepartmentRecord>('departments');
    // Asked before the facility filter: what counts is whether the device knows departments at
    // all.
    if (known.length === 0) throw error;
    return filterByFacility(known, getFacilityId());
  }
}

/** Those of the chosen department, by its record or by a name that is written a little differently. */
export const doctorsOf = (doctors: readonly DoctorChoice[], department?: DepartmentRecord): DoctorChoice[] =>
  doctors.filter(
    doctor =>
      !department ||
      doctor.departmentId === idOf(department) ||
      (doctor.departmentName !== '' &&
        lettersIn(doctor.departmentName) === lettersIn(asText(department.name))),
  );
