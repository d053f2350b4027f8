import { asText, isRecord } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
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

/** Which facilities the authority lists. */
export const LEVEL_AUTHORITY_TYPE_FILTERS = [
  { value: 'all', label: 'All (Hospitals & Clinics)', types: ['hospital', 'clinic'] },
  { value: 'hospital', label: 'Hospitals', types: ['hospital'] },
  { value: 'clinic', label: 'Clinics', types: ['clinic'] },
  { value: 'pharmacy', label: 'Pharmacies', types: ['pharmacy'] },
  { value: 'lab', label: 'Labs', types: ['lab'] },
] as const;

export const FACILITY_TYPES = vocabulary({
  hospital: ['Hospital'],
  clinic: ['Clinic'],
  pharmacy: ['Pharmacy'],
  lab: ['Laboratory'],
});

/** How far a facility's request has come, as the word itself. */
export const AUTHORITY_REQUEST_STATUSES = vocabulary({
  pending: ['pending'],
  approved: ['approved'],
  rejected: ['rejected'],
  withdrawn: ['withdrawn'],
});

export const SCHEDULED_CHANGE_STATUSES = vocabulary({
  scheduled: ['scheduled'],
  applied: ['applied'],
  failed: ['failed'],
  cancelled: ['cancelled'],
});

/** What the dry run of an import says about a row. */
export const IMPORT_ROW_STATUSES = vocabulary({
  change: ['Level changes', 'good'],
  confirm: ['Confirms provisional level', 'warning'],
  unchanged: ['Already at this level', 'neutral'],
  error: ['Error — skipped', 'urgent'],
});

/** Where a request came from that a gate refused, or would refuse. */
export const GATE_EVENT_KINDS = vocabulary({
  request: ['Screen / API'],
  destination: ['Referral target'],
  job: ['Background job'],
  sync: ['Offline sync'],
  portal: ['Patient portal'],
});

export const DEPARTMENT_POLICY_FACILITY_TYPES = vocabulary({
  clinic: ['Clinics'],
  hospital: ['Hospitals'],
  pharmacy: ['Pharmacies'],
  lab: ['Laboratories'],
});

export const DEPARTMENT_CARE_SETTINGS = ['Outpatient', 'Inpatient', 'Diagnostic & Support'] as const;

/** What a facility's level says about a department. */
export const DEPARTMENT_CATALOGUE_AVAILABILITY = vocabulary({
  included: ['Included', 'good'],
  optional: ['Optional', 'info'],
  unavailable: ['Above level', 'neutral'],
  exception: ['Exception', 'info'],
  blocked: ['Blocked by feature', 'warning'],
  available: ['Available (no level)', 'neutral'],
});

/** What the platform can decide about one department of one facility. */
export const DEPARTMENT_OVERRIDES = vocabulary({
  force_enable: ['Force enable (exception)'],
  force_disable: ['Force disable'],
  lock_on: ['Lock on'],
  lock_off: ['Lock off'],
});

export const OUTSIDE_FACILITY_TYPES = vocabulary({
  hospital: ['Hospital'],
  clinic: ['Clinic'],
  health_centre: ['Health centre'],
  laboratory: ['Laboratory'],
  support_service: ['Support service (e.g. Family Support Centre)'],
  other: ['Other'],
});

export const CODE_SET_STATUS_LABELS = vocabulary({
  draft: ['Draft', 'neutral'],
  active: ['Active'],
  retired: ['Retired', 'neutral'],
});

export const CROSSWALK_REVIEW_LABELS = vocabulary({
  approved: ['Approved'],
  pending_review: ['Needs review', 'warning'],
  rejected: ['Rejected', 'urgent'],
});

/** How the code of one list relates to that of another. */
export const CROSSWALK_MATCH_LABELS = vocabulary({
  exact: ['Same code', 'good'],
  narrower: ['More specific', 'info'],
  broader: ['Rolls up to listed parent', 'warning'],
  range_rollup: ['Rolls up by range', 'urgent'],
  related: ['Related (ICD-11 pair)', 'neutral'],
});

export const CROSSWALK_ORIGIN_LABELS = vocabulary({
  auto_truncate: ['Automatic: trimmed to WHO form'],
  auto_range: ['Automatic: short-list rules'],
  auto_trauma_rule: ['Automatic: injury rule'],
  catalogue_pair: ['Automatic: catalogue ICD-11 pair'],
  manual: ['Set by hand'],
});

/** The short name of each stands before its colon. */
export const CODE_SET_PRESET_LABELS = vocabulary({
  global: ['Global: Velto diagnosis list'],
  national: ['National: country list only'],
  mixed: ['Mixed: country list first, Velto list too'],
  custom: ['Custom'],
});

/** A module of which only the key is known: "Operating theatres", "IPD". */
export const moduleWords = (key: string): string => (key.length <= 3 ? key.toUpperCase() : inWords(key));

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
