import type { AdminScope, PlatformAdminRecord } from '../services/platformAdmins';
import type { CountryRecord } from '../vocabulary';

/** Whether somebody may change what another one governs: only where they govern all of it themselves. */
export const isManageable = (own: AdminScope, other: AdminScope): boolean =>
  own.global || (!other.global && other.countries.every(code => own.countries.includes(code)));

/** Without an active one who governs all countries, nobody could name another one. */
export function isLastGlobal(admins: readonly PlatformAdminRecord[], admin: PlatformAdminRecord): boolean {
  const isActive = (each: PlatformAdminRecord) => each.isActive && each.scope.global;
  return isActive(admin) && admins.filter(isActive).length <= 1;
}

const SHOWN = 8;

/** The countries that a typed name or code means; a whole code comes first: "IN" is India, not Argentina. */
export function matchCountries(
  countries: readonly CountryRecord[],
  chosen: readonly string[],
  typed: string,
): CountryRecord[] {
  const wanted = typed.trim().toLowerCase();
  if (!wanted) return [];
  const isCode = ({ code }: CountryRecord) => code.toLowerCase() === wanted;
  const free = countries.filter(({ code }) => !chosen.includes(code));
  const named = free.filter(each => !isCode(each) && each.name.toLowerCase().includes(wanted));
  return [...free.filter(isCode), ...named].slice(0, SHOWN);
}

/**
 * The country that Enter takes. Two letters are a code and nothing else: where India can't be granted, or is there already,
 * "IN" would give Argentina.
 */
export function countryByEnter(matches: readonly CountryRecord[], typed: string): CountryRecord | undefined {
  const wanted = typed.trim().toUpperCase();
  const [first] = matches;
  return wanted.length > 2 || first?.code.toUpperCase() === wanted ? first : undefined;
}
