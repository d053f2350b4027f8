import { usePermissions } from '#core/access/accessControl';
import { normalizeUserRoles } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';

/** What is offered to somebody on the beds' screens; the server decides by itself. */
export interface BedRights {
  /** Gives people beds, moves and releases them. */
  mayPlace: boolean;
  /** Doctors ask for beds, and discharge. */
  isDoctor: boolean;
  mayEdit: boolean;
  mayAdd: boolean;
}

export function useBedRights(user: StoredSessionUser): BedRights {
  const { has } = usePermissions();
  const roles = normalizeUserRoles(user);
  const isDoctor = roles.includes('doctor');
  // Nurses work with the beds that there are; their head sets up new ones.
  const isNurse = roles.every(role => /nurse/.test(role) && !/head|charge|manager/.test(role));
  const may = (action: string) => !isDoctor && has('ward', action);
  return { isDoctor, mayPlace: may('assign'), mayEdit: may('update'), mayAdd: may('create') && !isNurse };
}
