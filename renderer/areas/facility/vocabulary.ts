import { asText, isRecord } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

/** What every country's levels are mapped onto; the tier decides which modules a facility has. */
export const CANONICAL_TIERS = vocabulary({
  1: ['Community / aid post'],
  2: ['Health post / dispensary (outpatient)'],
  3: ['Health centre / primary care'],
  4: ['District / first-referral hospital'],
  5: ['Provincial / regional hospital'],
  6: ['Tertiary / specialist referral'],
  7: ['National referral / teaching'],
});

/** What a tier gives of a module or a department, as the marks of a matrix. */
export const TIER_POLICY_VALUES = vocabulary({
  included: ['I', 'good'],
  optional: ['O', 'info'],
  unavailable: ['–', 'neutral'],
});

/** The mark of a cell; one that nobody has set is above the level. */
export const tierPolicyValue = (value: unknown): (typeof TIER_POLICY_VALUES.codes)[number] =>
  TIER_POLICY_VALUES.has(value) ? value : 'unavailable';

export const LEVEL_CHANGE_SOURCES = vocabulary({
  direct: ['Direct change'],
  level_request: ['Approved request'],
  import: ['Bulk import'],
});

export interface CountryRecord {
  code: string;
  name: string;
}

/** "Papua New Guinea (PG)"; a code that is not in the list stands alone. */
export function countryLabel(countries: readonly CountryRecord[], code: string | null | undefined): string {
  if (!code) return '';
  const known = countries.find(each => each.code === code);
  return known ? `${known.name} (${known.code})` : code;
}

/** Whom a platform administrator governs, of a scope as it is stored (["PG"], ["*"]) or as screens hold it. */
export function describeAdminScope(scope: unknown): string {
  const countries = isRecord(scope) ? (scope.global === true ? ['*'] : scope.countries) : scope;
  const codes = Array.isArray(countries) ? countries.map(asText).filter(Boolean) : [];
  if (codes.includes('*')) return 'All countries';
  return codes.join(', ') || 'No countries';
}
