/*
 * Loads the departments and wards that staff forms offer, as two separate loads, so each has its
 * own state. Both are tied to the current facility's id, and each is remembered under its own key.
 */
import { departmentsService } from '#areas/departments/services/departmentsService';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { asText, idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';

export async function loadDepartments(signal?: AbortSignal) {
  const rows = await departmentsService.getAll({ limit: 200 }, signal);
  // A row without an id or a name is dropped, since it could be neither stored nor recognised in a
  // list.
  return rows.map(row => ({ id: idOf(row), name: asText(row.name) })).filter(({ id, name }) => id && name);
}

/** The departments and wards of the facility, for forms about its staff. */
export function useStaffPlaces() {
  const choice = [getFacilityId()];
  const departments = useLoaded({ choice, load: loadDepartments, remember: 'staff departments' });
  const wards = useLoaded({
    choice,
    load: signal => bedManagementService.getWards(undefined, signal),
    remember: 'staff wards',
  });
  return { departments, wards };
}
export type StaffPlaces = ReturnType<typeof useStaffPlaces>;
