import { writeText } from '#core/cache/roomyStorage';
import { addKeptKey, removeKey, storedText } from '#core/cache/scopedStorage';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';

/** How much of a country somebody sees, the widest first. */
export const GEOGRAPHY_LEVELS = ['country', 'region', 'district', 'facility'] as const;
export type GeographyLevel = (typeof GEOGRAPHY_LEVELS)[number];

const COUNTRY = 'velto_surveillance_country_code';
const COUNTRY_NAME = 'velto_surveillance_country_name';
const LEVEL = 'velto_surveillance_geo_level';
const CODES = 'velto_surveillance_geo_codes';
/** Whose scope it is: nothing of it may pass to the next person. */
const OWNER = 'velto_surveillance_scope_owner';

/** Kept through the sign-ins of other pages, which leave the session of this one. */
const keep = (key: string, value: string) => void (addKeptKey(key) && writeText(key, value));

export const readCountryCode = (): string | null => storedText(COUNTRY) || null;
export const readCountryName = (): string => storedText(COUNTRY_NAME) ?? '';

export function readGeoLevel(): GeographyLevel {
  const stored = storedText(LEVEL);
  return GEOGRAPHY_LEVELS.find(level => level === stored) ?? 'country';
}

export function readGeoCodes(): string[] {
  try {
    const stored: unknown = JSON.parse(storedText(CODES) ?? '[]');
    return Array.isArray(stored) ? stored.map(asText).filter(Boolean) : [];
  } catch {
    return [];
  }
}

/** The region or the district that somebody sees alone, by their level and codes. */
export function ownAreaOf(level: GeographyLevel, codes: readonly string[]) {
  const isDistrict = level === 'district' || level === 'facility';
  return {
    region: level === 'region' ? (codes[0] ?? '') : '',
    district: isDistrict ? (codes.find(code => code.length > 2) ?? codes[0] ?? '') : '',
  };
}

export const storeGeoLevel = (level: GeographyLevel): void => keep(LEVEL, level);

/** Without a name the former one goes too, or it would come back as that of the new country. */
export function storeCountry(code: string, name?: string): void {
  keep(COUNTRY, code);
  if (name) keep(COUNTRY_NAME, name);
  else removeKey(COUNTRY_NAME);
}

/** Stores what the server says of a person who signs in. What their record leaves out stays as it was for them alone. */
export function storeScopeOf(user: Fields): void {
  const owner = idOf(user);
  if (owner !== storedText(OWNER)) for (const key of [COUNTRY, COUNTRY_NAME, LEVEL, CODES]) removeKey(key);
  keep(OWNER, owner);
  const country = asText(firstOf(user.countryIso2, user.countryCode));
  if (country) keep(COUNTRY, country);
  const level = GEOGRAPHY_LEVELS.find(each => each === user.geoLevel);
  if (level) keep(LEVEL, level);
  if (Array.isArray(user.geoCodes) && user.geoCodes.length > 0) keep(CODES, JSON.stringify(user.geoCodes));
}

/** The same for a session that goes on: what its person has chosen since, such as another country, stays. */
export function keepScopeOf(user: Fields): void {
  if (storedText(OWNER) !== idOf(user)) storeScopeOf(user);
}

/**
 * What every read says of where its reader works. It is only a wish: the server narrows by the session. District codes have
 * three to ten letters; identifiers of facilities are longer or hold a hyphen.
 */
export function withScope(query: object): Fields {
  const scoped: Fields = { ...query };
  const isMissing = (name: string) => firstOf(scoped[name]) === undefined;
  const country = readCountryCode();
  if (isMissing('countryCode') && country) scoped.countryCode = country;
  const level = readGeoLevel();
  if (level !== 'district' && level !== 'facility') return scoped;
  const codes = readGeoCodes();
  if (isMissing('districtCode')) scoped.districtCode = codes.find(code => code.length > 2);
  if (level === 'facility' && isMissing('facilityId'))
    scoped.facilityId = codes.find(code => code.includes('-') || code.length > 10);
  return scoped;
}
