import type { PageName } from '#pages/pageTable';
import type { SignedIn, TestWorld } from '#servers/kit/testWorld';

/** The word that a page adds to its session keys. The sign-in page and the front desk share theirs. */
const scopeOf = (page: PageName) => (page === 'admin-auth' ? 'admin' : page.replace(/-auth$/, ''));

/** The sample account that works on a page, where it isn't named like the page. */
const workers: Record<string, string> = {
  admin: 'frontdesk',
  pharmacy: 'pharmacist',
  radiology: 'radiologist',
};

export const usualWorker = (page: PageName) => workers[scopeOf(page)] ?? scopeOf(page);

function hospitalKeys(page: PageName, { token, user, facilityId }: SignedIn): Record<string, string> {
  const stored = {
    ...user,
    name: `${user.firstName} ${user.lastName}`.trim(),
    role: user.roles[0]?.toLowerCase() ?? 'user',
  };
  const scope = scopeOf(page);
  return {
    [`velto_auth_token_${scope}`]: token,
    [`velto_auth_user_${scope}`]: JSON.stringify(stored),
    [`velto_facility_id_${scope}`]: facilityId,
    [`velto_last_active_${scope}`]: String(Date.now()),
  };
}

/** What the sign-in form of the health authorities stores, with where the person works. */
function ministryKeys({ token, user }: SignedIn): Record<string, string> {
  const { countries, geoLevel, geoCodes, ...known } = user as SignedIn['user'] & {
    countries?: string[];
    geoLevel?: string;
    geoCodes?: string[];
  };
  const stored = { ...known, countryIso2: countries?.[0], geoLevel, geoCodes, role: known.roles[0] };
  return {
    velto_auth_token_surveillance: token,
    velto_auth_user_surveillance: JSON.stringify(stored),
  };
}

/** Signs a sample account in and gives the keys that this leaves on the device, for a page to start with. */
export async function sessionKeys(
  page: PageName,
  as: string,
  world: TestWorld,
): Promise<Record<string, string>> {
  if (page === 'surveillance') return ministryKeys(await world.signIn(as, 'surveillance'));
  if (page !== 'laboratory') return hospitalKeys(page, await world.signIn(as));
  const { token, refreshToken, user } = await world.signIn(as, 'lis');
  return {
    velto_lis_auth_token: token,
    velto_lis_auth_user: JSON.stringify(user),
    velto_lis_refresh_token: refreshToken,
  };
}
