import { type SyncSource, syncSourceOf } from './store';

type UserGetter = () => string | null | undefined;

const getters: Partial<Record<SyncSource, UserGetter>> = {};

/**
 * Each session tells who is signed in to its server: the session store for "ehr", the laboratory client for
 * "lis", the surveillance client for "surveillance". Queued writes carry that user and wait for them.
 */
export function setSyncUserGetter(source: SyncSource, getter: UserGetter): void {
  getters[source] = getter;
}

/** The user whose writes can go to this server now; null when nobody is signed in or nobody can tell. */
export function getSyncUser(source: unknown): string | null {
  try {
    return getters[syncSourceOf(source)]?.() || null;
  } catch {
    return null;
  }
}
