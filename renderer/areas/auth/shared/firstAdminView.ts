import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { isPlatformAdmin } from '#ui/shell/adminNavRules';
import type { ViewName } from '#ui/shell/views';
import { orderedRolesOf } from './roleRouting';

/** The view that somebody starts with: where their work is. */
export function firstAdminView(user: StoredSessionUser): ViewName {
  if (isPlatformAdmin(user) && !getFacilityId()) return 'levelAuthority';
  // Who does more than the cashier's work chooses from the overview.
  return orderedRolesOf(user).every(role => role === 'billing_officer') ? 'billing' : 'dashboard';
}
