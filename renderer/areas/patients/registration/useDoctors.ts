/*
 * Loads the choices for assigning a new patient: the doctors and departments of one facility, each
 * reduced to what a list shows.
 */
import {
  type DepartmentRecord,
  departmentsOf,
  departmentsService,
} from '#areas/departments/services/departmentsService';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { staffMemberOf, worksAt } from '#areas/staff/services/staffMember';
import { type Fields, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { doctorRow } from './doctorRules';

/** The doctors who can take a patient here; the screen around the dialog may know them already. */
export const useDoctors = (facilityId: string | null | undefined, given?: readonly Fields[]) =>
  useLoaded({
    choice: [facilityId],
    load: async signal => {
      // Doctors handed in are taken as they are, without the facility filter. Even an empty list
      // counts as handed in, so nothing is requested then.
      const doctors =
        given?.map(staffMemberOf) ??
        (await doctorsService.getEverybody({}, signal)).filter(doctor => worksAt(doctor, facilityId));
      return doctors.map(doctorRow);
    },
  });

/**
 * The label is empty when there is neither name nor code; `useDepartments` drops such an option,
 * as nobody could recognize it.
 */
const optionOf = (department: DepartmentRecord) => ({
  value: idOf(department),
  label: department.name ?? department.code ?? '',
});

/** The departments that take new work. */
export const useDepartments = (facilityId: string | null | undefined) =>
  useLoaded({
    choice: [facilityId],
    // A department without a facility is offered at every facility.
    load: async signal =>
      departmentsOf(await departmentsService.getForNewWork({}, signal))
        .filter(department => !department.facilityId || department.facilityId === facilityId)
        .map(optionOf)
        .filter(option => option.value && option.label),
  });
