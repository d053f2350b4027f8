import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { Role } from '#core/kit/roles';
import { hasHealthRecordSession } from '#core/session/sessionStore';
import { useFacilityFeatures } from './features';
import {
  lastPermissions,
  liveOperations,
  operations,
  type PermissionSnapshot,
  permissions,
  type SnapshotStore,
  signedInUserId,
} from './permissionSnapshots';
import { canAccessScreen, canAccessTab, type HasGrant } from './screenRules';

export interface AccessOptions {
  /** Off, every check allows and nothing is asked. */
  enabled?: boolean;
}

const nothing = () => undefined;

function useSnapshot(store: SnapshotStore, wanted: boolean): PermissionSnapshot | undefined {
  // Grants are the health records' own: pages of other servers offer everything they have.
  const enabled = wanted && hasHealthRecordSession();
  const userId = signedInUserId();
  const snapshot = useSyncExternalStore(store.subscribe, enabled ? store.get : nothing);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user's grants are asked for anew
  useEffect(() => {
    if (enabled && !store.get()) void store.refresh();
  }, [store, enabled, userId]);
  return snapshot;
}

/** Everything is offered until the grants are known, and when they cannot be. */
const allows = (snapshot: PermissionSnapshot | undefined, grant: string) =>
  !snapshot || snapshot.failOpen || snapshot.isSuperAdmin || snapshot.set.has(grant);

export interface Permissions {
  ready: boolean;
  isSuperAdmin: boolean;
  roles: Role[];
  has: HasGrant;
  canAccessScreen: (screen: string) => boolean;
  canAccessTab: (screen: string, tab: string) => boolean;
}

/** What the signed-in user may see and do; for deciding what is offered, not for protecting anything. */
export function usePermissions({ enabled = true }: AccessOptions = {}): Permissions {
  useFacilityFeatures();
  const snapshot = useSnapshot(permissions, enabled);
  const userId = signedInUserId();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each person's own are kept on the device
  return useMemo(() => {
    const known = snapshot ?? (enabled && hasHealthRecordSession() ? lastPermissions() : undefined);
    const has: HasGrant = (resource, action) => allows(known, `${resource}:${action}`);
    return {
      ready: snapshot !== undefined,
      isSuperAdmin: snapshot?.isSuperAdmin ?? false,
      roles: snapshot?.roles ?? [],
      has,
      canAccessScreen: screen => canAccessScreen(screen, has),
      canAccessTab: (screen, tab) => canAccessTab(screen, tab, has),
    };
  }, [snapshot, enabled, userId]);
}

/** Single operations, such as approving a theatre booking; offline, those known last. */
export function useHasOperation({ enabled = true }: AccessOptions = {}) {
  const snapshot = useSnapshot(operations, enabled);
  return useMemo(
    () => ({
      ready: snapshot !== undefined,
      failOpen: snapshot?.failOpen ?? true,
      isSuperAdmin: snapshot?.isSuperAdmin ?? false,
      hasOperation: (operation: string) => allows(snapshot, operation),
    }),
    [snapshot],
  );
}

/** The same operations as the server gives them now, never from the device's copy. */
export function useMyOperations() {
  const snapshot = useSnapshot(liveOperations, true);
  return useMemo(
    () => ({
      ready: snapshot !== undefined,
      isSuperAdmin: snapshot?.isSuperAdmin ?? false,
      can: (operation: string) => allows(snapshot, operation),
      failOpen: snapshot?.failOpen ?? true,
    }),
    [snapshot],
  );
}
