import { departmentsService } from '#areas/departments/services/departmentsService';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { worksAs } from '#areas/patients/shared/care-team/clinicianRoles';
import { accountOf, type StaffMember } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import { apiClient } from '#core/http/apiClient';
import { asText, firstOf, idOf, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId, getFacilityName } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import type { Choice } from './LoadedSelect';

export interface DoctorChoice extends Choice {
  department: string;
}

const doctorChoices = (people: readonly StaffMember[]): DoctorChoice[] =>
  filterByFacility<StaffMember>(people, getFacilityId())
    .map(person => ({ value: accountOf(person), label: person.name, department: person.department }))
    .filter(({ value, label }) => value && label)
    .sort((a, b) => a.label.localeCompare(b.label));

const isDoctor = ({ roles }: StaffMember) => roles.some(role => worksAs(role, 'Doctor'));

/** From the staff directory; where it has no doctors, from the doctors' own. */
async function loadDoctors(signal: AbortSignal): Promise<DoctorChoice[]> {
  // Servers compare the whole word, so a "Physician" is found only among everybody. The shorter list is also what
  // other dialogs look in without a connection.
  const lists = await Promise.all(
    [{ role: 'Doctor' }, {}].map(query => staffService.getAllPaginated(query, signal).catch(() => [])),
  );
  const people = new Map(lists.flat().map(person => [person._id, person]));
  const found = doctorChoices([...people.values()].filter(isDoctor));
  return found.length > 0 ? found : doctorChoices(await doctorsService.getEverybody({}, signal));
}

interface DepartmentChoice extends Choice {
  /** People are booked there by every desk, and listed by the clinic itself. */
  isConfidential: boolean;
}

async function loadDepartments(signal: AbortSignal): Promise<DepartmentChoice[]> {
  return (await departmentsService.getForNewWork({}, signal))
    .map(department => ({
      value: idOf(department),
      label: asText(department.name),
      isConfidential: department.confidential === true,
    }))
    .filter(({ value, label }) => value && label);
}

/** The facility's name as its record has it; the session's copy may be older. */
async function loadClinic(facilityId: string, signal: AbortSignal): Promise<string> {
  const known = getFacilityName() ?? '';
  try {
    const answer = await apiClient.get(path`/facilities/${facilityId}`, undefined, { signal });
    const facility = recordOf(answer, 'facility') ?? {};
    return asText(firstOf(facility.name, facility.facilityName)) || known;
  } catch {
    return known;
  }
}

export const useDoctorChoices = () =>
  useLoaded({ choice: [getFacilityId()], load: loadDoctors, remember: 'front desk doctors' });

export const useDepartmentChoices = () =>
  useLoaded({ choice: [getFacilityId()], load: loadDepartments, remember: 'front desk departments' });

export function useClinicName(): string {
  const facilityId = getFacilityId() ?? '';
  const clinic = useLoaded({
    choice: [facilityId],
    when: facilityId !== '',
    load: signal => loadClinic(facilityId, signal),
    remember: 'front desk clinic',
  });
  return clinic.data ?? getFacilityName() ?? '';
}
