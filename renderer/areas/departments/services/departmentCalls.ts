import { emitDataChanged } from '#core/events/dataChanged';
import { listen } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { fillPath } from '#core/kit/paths';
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

/** The department, and the records in it that a call is about. */
export type Ids = readonly [departmentId: string, ...records: string[]];

/** Clinics treat what nobody else may hear of: nothing of their answers stays on a device. */
const CONFIDENTIAL = { confidential: true };

export const readDepartment = (
  route: DepartmentRoute,
  ids: Ids | readonly [],
  query?: ReadQuery,
  signal?: AbortSignal,
): Promise<unknown> =>
  apiClient.get(
    fillPath(DEPARTMENT_ROUTES[route], ...ids),
    { ...query, ...(supportFacility && { supportFacilityId: supportFacility }) },
    { ...CONFIDENTIAL, signal },
  );

type Method = 'post' | 'patch' | 'put' | 'delete';

export async function writeDepartment(
  method: Method,
  route: DepartmentRoute,
  ids: Ids | readonly [],
  body: object = {},
): Promise<unknown> {
  if (supportFacility)
    throw new ApiError('You are looking into this department. Nothing can be changed here.');
  const address = fillPath(DEPARTMENT_ROUTES[route], ...ids);
  const options = { ...CONFIDENTIAL, collection: 'department-workspace' };
  try {
    return await (method === 'delete'
      ? apiClient.delete(address, options, body)
      : apiClient[method](address, body, options));
  } finally {
    // After a failure too: what was not answered may have happened.
    emitDataChanged('enrolments', 'update');
  }
}
