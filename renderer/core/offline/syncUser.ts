import { type SyncSource, syncSourceOf } from './store';

type UserGetter = () => string | null | undefined;

const getters: Partial<Record<SyncSource, { id: UserGetter; name?: UserGetter }>> = {};

/**
 * Each session tells who is signed in to its server: the session store for "ehr", the laboratory client for
 * "lis", the surveillance client for "surveillance". Queued writes carry that user and wait for them; by the name,
 * colleagues can call whoever does not come back.
 */
export function setSyncUserGetter(source: SyncSource, getter: UserGetter, name?: UserGetter): void {
  getters[source] = { id: getter, name };
}

function ask(getter: UserGetter | undefined): string | null {
  try {
    return getter?.() || null;
  } catch {
    return null;
  }
}

/** The user whose writes can go to this server now; null when nobody is signed in or nobody can tell. */
export const getSyncUser = (source: unknown): string | null => ask(getters[syncSourceOf(source)]?.id);

export const getSyncUserName = (source: unknown): string | null => ask(getters[syncSourceOf(source)]?.name);
