import { listen } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { type Ids, routeCalls } from '#core/kit/routeCalls';
import type { ReadQuery } from '#core/session/facilityReads';
import { DEPARTMENT_ROUTES, type DepartmentRoute } from './departmentRoutes';

let supportFacility = '';
listen('velto:logout', () => setWorkspaceFacilityOverride(null));

/**
 * A platform administrator looks into another facility's department, and changes nothing there. Whoever sets it clears it on
 * every way out of that view, or the next call reaches the wrong hospital.
 */
export function setWorkspaceFacilityOverride(facilityId: string | null): void {
  supportFacility = facilityId ?? '';
}

export const getSupportFacility = (): string => supportFacility;

/** Clinics treat what nobody else may hear of: nothing of their answers stays on a device. */
const department = routeCalls(DEPARTMENT_ROUTES, {
  collection: 'department-workspace',
  changes: ['enrolments'],
  confidential: true,
});

export const departmentAddress = department.addressOf;

/** `ids` are the department, and the records in it that a call is about. */
export const readDepartment = (
  route: DepartmentRoute,
  ids: Ids,
  query?: ReadQuery,
  signal?: AbortSignal,
): Promise<unknown> =>
  department.read(
    route,
    ids,
    { ...query, ...(supportFacility && { supportFacilityId: supportFacility }) },
    signal,
  );

export async function writeDepartment(route: DepartmentRoute, ids: Ids, body?: object): Promise<unknown> {
  if (supportFacility)
    throw new ApiError('You are looking into this department. Nothing can be changed here.');
  return department.write(route, ids, body);
}
