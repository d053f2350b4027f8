import { usePermissions } from '#core/access/accessHooks';
import { getCurrentUser } from '#core/session/sessionStore';
import { isPostmortemAdmin } from '#ui/shell/adminNavRules';

/** Whose work the register serves: nurses register, print and see where the body is; the rest is for administrators. */
export type DeathDesk = 'admin' | 'nurse';

export interface DeathRights {
  isNurse: boolean;
  mayRegister: boolean;
  mayChange: boolean;
  /** The first certificate is final; one that was issued opens for everybody. */
  mayIssue: boolean;
  /** Releases bodies, orders autopsies, takes the register along as a file, keeps the bays. */
  isAdmin: boolean;
}

export const MAY_NOT_ISSUE = 'Only those who register deaths issue certificates';

/** What the signed-in person may do; the server refuses by itself. */
export function useDeathRights(desk: DeathDesk): DeathRights {
  const { has } = usePermissions();
  return {
    isNurse: desk === 'nurse',
    mayRegister: has('death', 'create'),
    mayChange: has('death', 'update'),
    mayIssue: has('death', 'create') || has('death', 'update'),
    isAdmin: desk === 'admin' && isPostmortemAdmin(getCurrentUser() ?? {}),
  };
}
