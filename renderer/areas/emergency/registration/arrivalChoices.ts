import {
  type DepartmentRecord,
  departmentsOf,
  departmentsService,
} from '#areas/departments/services/departmentsService';
import { type DoctorRecord, doctorsService } from '#areas/doctor/services/doctorsService';
import { localCache } from '#core/cache/localCache';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { patientName } from '#ui/people/patientFacts';

/** A doctor as the registration offers them. */
export interface DoctorChoice {
  value: string;
  label: string;
  departmentId: string;
  departmentName: string;
}

const nameIn = (value: unknown) => (isRecord(value) ? asText(value.name) : asText(value));

/** A doctor may work in several facilities; one who names none works in all. */
function worksHere(doctor: Fields, facilityId: string): boolean {
  const own = firstOf(asText(doctor.facilityId), idOf(doctor.facility));
  const others = firstOf(doctor.facilities, doctor.assignedFacilities);
  const list = Array.isArray(others) ? others.map(idOf) : [];
  if (!own && list.length === 0) return true;
  return own === facilityId || list.includes(facilityId);
}

function choiceOf(doctor: Fields): DoctorChoice {
  const user = isRecord(doctor.user) ? idOf(doctor.user) : asText(doctor.user);
  return {
    value: user || asText(doctor.userId) || idOf(doctor),
    label: [patientName(doctor), asText(firstOf(doctor.employeeId, doctor.staffId))]
      .filter(Boolean)
      .join(' · '),
    departmentId:
      idOf(doctor.department) && isRecord(doctor.department)
        ? idOf(doctor.department)
        : asText(doctor.departmentId),
    departmentName: nameIn(firstOf(doctor.department, doctor.location)),
  };
}

export function doctorChoices(doctors: readonly Fields[], facilityId = getFacilityId()): DoctorChoice[] {
  const here = facilityId ? doctors.filter(each => worksHere(each, facilityId)) : doctors;
  const choices = (here.length > 0 ? here : doctors).map(choiceOf).filter(({ value }) => value !== '');
  return [...new Map(choices.map(each => [each.value, each])).values()];
}

const isDoctor = ({ role, specialty }: Fields) =>
  asText(role).toLowerCase() === 'doctor' || Boolean(specialty);

/** The doctors of this facility; without the server those whom this device knows. */
export async function loadDoctors(signal?: AbortSignal): Promise<DoctorChoice[]> {
  try {
    return doctorChoices((await doctorsService.getEverybody({}, signal)) as DoctorRecord[]);
  } catch (error) {
    const known = doctorChoices(localCache.getCollection<Fields>('staff').filter(isDoctor));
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
    if (known.length === 0) throw error;
    return filterByFacility(known, getFacilityId());
  }
}

const plain = (name: string) =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

/** Those of the chosen department, by its record or by a name that is written a little differently. */
export const doctorsOf = (doctors: readonly DoctorChoice[], department?: DepartmentRecord): DoctorChoice[] =>
  doctors.filter(
    doctor =>
      !department ||
      doctor.departmentId === idOf(department) ||
      (doctor.departmentName !== '' && plain(doctor.departmentName) === plain(asText(department.name))),
  );
