import { currentFacility, inFacility } from '#core/cache/scopedStorage';
import type { SyncSource } from '#core/offline/store';
import { getSyncUser, getSyncUserName } from '#core/offline/syncUser';

/** Whose call it is, and which facility's: by the time it is answered, others may be chosen or signed in. */
export interface Origin {
  user: string | null;
  userName: string | null;
  facility: string | null;
  /** Works on the copies of that facility; not once its user is gone, whose copies went along. */
  inCopies: <T>(work: () => T) => T | undefined;
}

/** To be asked for as a call begins, before anything is waited for. */
export function originOf(source: SyncSource): Origin {
  const user = getSyncUser(source);
  const facility = currentFacility();
  return {
    user,
    userName: getSyncUserName(source),
    facility,
    inCopies: work => (getSyncUser(source) === user ? inFacility(facility, work) : undefined),
  };
}
