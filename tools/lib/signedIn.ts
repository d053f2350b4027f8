import type { PageName } from '#pages/pageTable';
import type { SignedIn } from '#servers/kit/testWorld';

/** The word that a page adds to its session keys. The sign-in page and the front desk share theirs. */
const scopeOf = (page: PageName) => (page === 'admin-auth' ? 'admin' : page.replace(/-auth$/, ''));

/** The keys that signing in leaves on the device, for a page to start with. */
export function sessionKeys(page: PageName, { token, user, facilityId }: SignedIn): Record<string, string> {
  const scope = scopeOf(page);
  const stored = {
    ...user,
    name: `${user.firstName} ${user.lastName}`.trim(),
    role: user.roles[0]?.toLowerCase() ?? 'user',
  };
  const values = {
    velto_auth_token: token,
    velto_auth_user: JSON.stringify(stored),
    velto_facility_id: facilityId,
    velto_last_active: String(Date.now()),
  };
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`${name}_${scope}`, value]));
}
