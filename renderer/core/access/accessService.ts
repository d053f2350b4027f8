/*
 * Reads and changes the rights of staff members through the access-control routes of the server,
 * and keeps one copy of the screen catalog for the access editor. Rights are read from the server
 * on each call; only the catalog is remembered, until forgetScreenCatalog drops it.
 */
import { apiClient } from '#core/http/apiClient';
import { listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { Grant } from './screenRules';

export interface PermissionOverride {
  permissionId: string;
  /**
   * False takes the right away from this person, so it differs from leaving the entry out.
   */
  granted: boolean;
}

export interface OperationOverride {
  screenId: string;
  opId: string;
  granted: boolean;
}

/** Something a screen can do, and what its server asks for it. */
export interface ScreenOperation {
  opId: string;
  label: string;
  enforcement?: string;
  enforcedRoutes?: string[];
  /** Never given along with the screen, only by itself. */
  sensitive?: boolean;
  permissions?: Grant[];
}

export interface ScreenCatalogEntry {
  screenId: string;
  label: string;
  operations: ScreenOperation[];
}

/**
 * Passed with the calls below, except for the staff list, which does without it.
 */
const online = { noOffline: true };
const permissionsOf = (userId: string) => path`/access-control/staff/${userId}/permissions`;
const operationsOf = (userId: string) => path`/access-control/staff/${userId}/operations`;

/** Rights are never changed from a queue: what an administrator sees must be what is in force. */
export const accessControlService = {
  getStaffList: (facilityId?: string) => apiClient.get('/access-control/staff', { facilityId }),
  getAllPermissions: () => apiClient.get('/access-control/permissions', {}, online),
  getUserPermissions: (userId: string) => apiClient.get(permissionsOf(userId), {}, online),
  setUserPermissions: (userId: string, permissions: PermissionOverride[]) =>
    apiClient.put(
      permissionsOf(userId),
      { permissions },
      { ...online, collection: 'access-control-overrides', itemId: userId },
    ),
  getScreenCatalog: () => apiClient.get('/access-control/screens', {}, online),
  getUserOperations: (userId: string) => apiClient.get(operationsOf(userId), {}, online),
  setUserOperations: (userId: string, operations: OperationOverride[]) =>
    apiClient.put(
      operationsOf(userId),
      { operations },
      { ...online, collection: 'access-control-operations', itemId: userId },
    ),
  // Deletes at the same address that setUserPermissions writes to; operation overrides have their
  // own address and are not touched.
  resetUserPermissions: (userId: string) =>
    apiClient.delete(permissionsOf(userId), {
      ...online,
      collection: 'access-control-overrides',
      itemId: userId,
    }),
};

let catalog: ScreenCatalogEntry[] | undefined;
/**
 * The request under way, shared by callers who arrive before its answer.
 */
let asking: Promise<ScreenCatalogEntry[]> | undefined;

/**
 * Dropping the pending request as well keeps an answer that is still on its way from being
 * remembered after this call.
 */
export function forgetScreenCatalog(): void {
  catalog = undefined;
  asking = undefined;
}

/** The screens and operations that the access editor offers, asked for once. */
export async function getCachedScreenCatalog(): Promise<ScreenCatalogEntry[]> {
  if (catalog) return catalog;
  asking ??= accessControlService
    .getScreenCatalog()
    .then(answer => listOf<ScreenCatalogEntry>(answer, 'screens'));
  // Remembers which request this call waits for, because asking may be cleared or replaced during
  // the await.
  const lookup = asking;
  try {
    const found = await lookup;
    // Kept only while this is still the current request. The caller gets the answer either way.
    if (asking === lookup) catalog = found;
    return found;
  } catch {
    // A failure looks like an empty catalog to the caller but is not remembered, so the next call
    // asks again.
    return [];
  } finally {
    // Without the comparison, a late answer could clear a newer request that others are waiting
    // for.
    if (asking === lookup) asking = undefined;
  }
}
