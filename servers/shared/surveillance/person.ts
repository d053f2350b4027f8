import type { AccountRow } from '#servers/kit/accounts';
import type { Fields } from '#servers/kit/table';
import type { World } from '#servers/kit/world';
import { COUNTRY_NAMES } from '#servers/sample/surveillance/areas';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';

/** A ministry user as their own page sees them: never the hash of their password. */
export function ministryUserOf(world: World, account: AccountRow): Fields {
  const { passwordHash: _hash, memberships: _none, server: _server, twoStep, ...person } = account;
  const [countryIso2 = 'PG'] = (account.countries as string[] | undefined) ?? [];
  const codes = (account.geoCodes as string[] | undefined) ?? [];
  const facilities = world.table<ReportingFacility>('surveillance', 'facilities');
  const facility =
    account.geoLevel === 'facility' ? codes.map(code => facilities.get(code)).find(Boolean) : null;
  return {
    ...person,
    id: account._id,
    fullName: [account.firstName, account.lastName].join(' '),
    position: account.title,
    role: account.roles[0],
    countryIso2,
    countryCode: countryIso2,
    country: COUNTRY_NAMES[countryIso2],
    twoFactorEnabled: twoStep,
    ...(facility && {
      facilityId: facility._id,
      facilityType: facility.facilityType,
      facilityName: facility.name,
    }),
  };
}
