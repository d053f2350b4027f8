import { deviceText } from '#core/display/devices';
import { asNumber, asText, expectRecord, firstOf, isRecord, listOf } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { MINISTRY_USER_ROLES } from '../../services/ministryRoles';
import type { MinistryUser } from '../../services/ministryUser';

export const MINISTRY_GEO_LEVEL_OPTIONS = [
  { value: 'country', label: 'Country (National)' },
  { value: 'district', label: 'District' },
  { value: 'facility', label: 'Facility' },
];

export interface MinistryUserCounts {
  total: number;
  active: number;
  pending: number;
}

export function ministryCountsOf(answer: unknown): MinistryUserCounts {
  const found = expectRecord(answer);
  const count = (...names: string[]) => names.map(name => asNumber(found[name])).find(Boolean) ?? 0;
  return {
    total: count('total', 'totalUsers'),
    active: count('active', 'activeUsers'),
    pending: count('pending', 'pendingUsers'),
  };
}

/** "Super Admin" is filtered by as "super_admin". */
export const roleFilterCode = (role: string): string => role.toLowerCase().replace(' ', '_');

/** "Ana Maria Kila" is "AM"; nobody is "?". */
export const initialsOf = (name: string): string =>
  !name || name === 'Unknown User'
    ? '?'
    : name
        .split(' ')
        .filter(Boolean)
        .slice(0, 2)
        .map(word => word.charAt(0).toUpperCase())
        .join('');

export const whoIs = ({ name, email }: Pick<MinistryUser, 'name' | 'email'>): string =>
  (name === 'Unknown User' ? '' : name) || email || 'this user';

/** A value that the server has and the list lacks joins it, or another one would be shown and saved. */
export const withStored = (options: readonly { value: string; label: string }[], stored: string) =>
  !stored || options.some(({ value }) => value === stored)
    ? [...options]
    : [...options, { value: stored, label: capital(stored) }];

export const ROLE_OPTIONS = MINISTRY_USER_ROLES.map(role => ({
  value: role as string,
  label: role as string,
}));

export interface AreaNames {
  country: string;
  /** Districts, regions and facilities by their code. */
  areas: ReadonlyMap<string, string>;
}

const isFacility = (code: string) => code.includes('-') || code.length > 10;

/** What somebody with this level and these codes will see, as a sentence. */
export function seesText(geoLevel: string, codes: readonly string[], { country, areas }: AreaNames) {
  // Of one facility the code of its district only says where it lies.
  const places = geoLevel === 'facility' && codes.some(isFacility) ? codes.filter(isFacility) : codes;
  const known = places.filter(code => areas.has(code)).map(code => areas.get(code));
  const unknown = codes.filter(code => !areas.has(code));
  const wide = geoLevel === 'country' || codes.length === 0;
  const all = `Sees all of ${country || 'the country'}`;
  const place = wide ? all : known.length > 0 ? `Sees ${known.join(', ')} only` : 'Sees no known place';
  return {
    text:
      geoLevel !== 'country' && codes.length === 0
        ? `Without a code this may open all of ${country || 'the country'}`
        : place,
    unknown,
    wide,
  };
}

/** Everywhere that somebody is signed in, as far as the server tells. */
export const userSessionsOf = (answer: unknown) =>
  listOf(answer, 'sessions')
    .filter(isRecord)
    .map(session => ({
      id: asText(firstOf(session.sessionId, session.id, session._id)),
      device: deviceText(asText(firstOf(session.device, session.userAgent))) || 'Unknown device',
      ipAddress: asText(firstOf(session.ipAddress, session.ip)),
      at: asText(firstOf(session.lastActive, session.lastActiveAt, session.createdAt)),
    }));
