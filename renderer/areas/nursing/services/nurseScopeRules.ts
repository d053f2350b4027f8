/*
 * Holds the levels that decide which patients a nurse's lists show, with the functions that order,
 * check, change, describe and send a choice of them. Older records with one level and newer ones
 * with a list are brought to the same ordered form by normalizeNurseScopeLevels, on which
 * checking, toggling and describing build. The filter in turn works on what describeNurseScope
 * returns. Nothing is stored here, and the current time is a parameter that falls back to the
 * clock.
 */
import { counted } from '#core/display/counts';
import { asText, type Fields } from '#core/kit/answers';
import { parseMoment, timeNow, toIsoDay } from '#core/kit/dates';

/** Which patients a nurse's lists show; in this order everywhere. */
export const NURSE_SCOPE_LEVELS = ['assigned', 'ward', 'department', 'facility'] as const;
/**
 * Derived from the array, whose order runs from narrow to wide: broadestOf takes the last match as
 * the widest, so a new level has to be put in at its proper place.
 */
export type NurseScopeLevel = (typeof NURSE_SCOPE_LEVELS)[number];
export const DEFAULT_NURSE_SCOPE_LEVEL: NurseScopeLevel = 'assigned';

export interface NurseScopeOption {
  value: NurseScopeLevel;
  title: string;
  blurb: string;
  recommended?: true;
  needsWards?: true;
  needsDepartmentMembership?: true;
  needsReason?: true;
  needsExpiry?: true;
}

/**
 * The first entry is also the fallback of nurseScopeOption. The "needs" flags are not read by
 * validateNurseScope, which names the levels itself: a changed requirement has to be changed in
 * both.
 */
export const NURSE_SCOPE_OPTIONS: readonly NurseScopeOption[] = [
  {
    value: 'assigned',
    title: 'Only her own patients',
    blurb: 'Patients assigned to her, and the beds she works.',
    recommended: true,
  },
  { value: 'ward', title: 'Her whole ward', blurb: 'Everyone on the wards she works on.', needsWards: true },
  {
    value: 'department',
    title: 'Her department',
    blurb: 'Everyone in the departments she is a member of.',
    needsDepartmentMembership: true,
  },
  {
    value: 'facility',
    title: 'The whole hospital',
    blurb: 'Every patient here. Needs a reason and an end date, and is shown on the access review screen.',
    needsReason: true,
    needsExpiry: true,
  },
];

export const NURSE_SCOPE_REASSURANCE =
  'She can always search for any patient by name and take over their care, or use emergency access. Nothing is locked away.';

/**
 * "undecided" and "expiring" are no levels but states, and have their own branches in
 * matchesNurseScopeFilter; "all" has none and lets every existing row through.
 */
export const NURSE_SCOPE_FILTERS = [
  { value: 'all', label: 'All nurses' },
  { value: 'facility', label: 'Whole hospital' },
  { value: 'department', label: 'Her department' },
  { value: 'ward', label: 'Her wards' },
  { value: 'assigned', label: 'Only her own patients' },
  { value: 'undecided', label: 'Not decided yet' },
  { value: 'expiring', label: 'Expiring' },
] as const;

export interface NurseScope {
  levels?: string[];
  /** Older records have one level. */
  level?: string;
  wardIds?: string[];
  /** Why she needs the whole hospital. */
  reason?: string;
  /** "YYYY-MM-DD": until when. */
  expiresAt?: string;
  /** Nobody has decided yet. */
  isDefault?: boolean;
}

/** A nurse of the review page, with her scope. */
export interface NurseScopeRow extends NurseScope {
  userId?: string;
  firstName?: string;
  lastName?: string;
  employeeId?: string;
  role?: string;
  email?: string;
  departmentNames?: string[];
  wardNames?: string[];
  departmentCount?: number;
}

const DAY = 86_400_000;

/**
 * An unknown or absent level gets the first option, so a title can be shown for whatever comes in.
 */
export const nurseScopeOption = (level: unknown): NurseScopeOption =>
  NURSE_SCOPE_OPTIONS.find(({ value }) => value === level) ?? NURSE_SCOPE_OPTIONS[0]!;

export function normalizeNurseScopeLevels(scope: NurseScope | undefined): NurseScopeLevel[] {
  // A list wins over the single level even when it is empty: { levels: [], level: 'ward' } gives
  // no level at all.
  const given = Array.isArray(scope?.levels) ? scope.levels : scope?.level ? [scope.level] : [];
  // Filtering the constant instead of the input sorts, removes duplicates and drops unknown values
  // in one step.
  return NURSE_SCOPE_LEVELS.filter(level => given.includes(level));
}

/** The widest level: what a review must see, whatever else was granted. */
const broadestOf = (scope: NurseScope): NurseScopeLevel =>
  normalizeNurseScopeLevels(scope).at(-1) ?? DEFAULT_NURSE_SCOPE_LEVEL;

function problemOfEnd(expiresAt: unknown, now: number): string | undefined {
  if (!expiresAt) return 'Give the whole-hospital access an end date.';
  // Has to come before the comparison: NaN <= now is false, and an unreadable date would pass as a
  // valid one.
  const end = Date.parse(asText(expiresAt));
  if (Number.isNaN(end)) return 'That end date is not a date.';
  return end <= now ? 'That end date has already passed.' : undefined;
}

/** What is wrong with a choice, in the order in which it is told. */
export function validateNurseScope(
  scope: NurseScope,
  { departmentCount = 0 }: { departmentCount?: number } = {},
  now: number = timeNow().getTime(),
): string[] {
  const levels = normalizeNurseScopeLevels(scope);
  // Without a level none of the later checks applies, so this is the only problem told.
  if (levels.length === 0) return ['Choose what patients this nurse should see.'];
  const problems: (string | undefined)[] = [];
  if (levels.includes('facility')) {
    if (!scope.reason?.trim()) problems.push('Say why she needs to see the whole hospital.');
    problems.push(problemOfEnd(scope.expiresAt, now));
  }
  if (levels.includes('ward') && !scope.wardIds?.length) problems.push('Pick at least one ward for her.');
  // The count defaults to 0, so a caller who leaves it out gets this problem for every choice with
  // "department".
  if (levels.includes('department') && departmentCount <= 0) {
    problems.push(
      'She is not a member of any department yet. Add her to one from the Departments screen first.',
    );
  }
  // problemOfEnd gives undefined for a good date, which was pushed all the same and is dropped
  // here.
  return problems.filter(problem => problem !== undefined);
}

/** Her own patients always stay: a click takes away only the others. */
export function toggleNurseScopeLevel(scope: NurseScope, level: NurseScopeLevel): NurseScopeLevel[] {
  const levels = new Set(normalizeNurseScopeLevels(scope));
  if (level !== 'assigned' && levels.has(level)) levels.delete(level);
  else levels.add(level);
  // Reached when the only level was a wider one and has just been taken away.
  if (levels.size === 0) levels.add('assigned');
  // A Set keeps the order of insertion, so a level added late would stand last; this restores the
  // common order.
  return NURSE_SCOPE_LEVELS.filter(each => levels.has(each));
}

/**
 * Date carries over days that do not exist: 29 February 2028 leads to 1 March 2029.
 */
export const oneYearFromToday = (date: Date = timeNow()): string =>
  toIsoDay(new Date(date.getFullYear() + 1, date.getMonth(), date.getDate()));

interface PreviewState {
  loading?: boolean;
  failed?: boolean;
  /** Why the server can give no number. */
  unavailable?: string;
  /** She is only being created. */
  fresh?: boolean;
}

/**
 * The order of the checks decides: loading hides an earlier count, and a known reason is told
 * before a failure is passed over in silence. Zero is a real answer with its own sentence; only
 * undefined means that there is no number.
 */
export function nurseScopePreviewText(count: number | undefined, state: PreviewState): string | undefined {
  if (state.loading) return 'Checking…';
  if (state.unavailable === 'no-department') return 'Choose her home department to see this.';
  if (state.unavailable === 'no-wards') return 'Pick her wards to see this.';
  if (state.failed || count === undefined) return undefined;
  if (count === 0 && state.fresh) return 'Nobody yet — patients appear here as they are assigned to her.';
  if (count === 0) return 'Right now this would show her no patients.';
  return `Right now this would show her ${counted(count, 'patient')}.`;
}

export function describeNurseScope(scope: NurseScope, { now = timeNow().getTime() }: { now?: number } = {}) {
  const level = broadestOf(scope);
  const end = parseMoment(scope.expiresAt)?.getTime();
  // Rounded up, so that a part of a day counts as one: an end 18.6 days away gives 19. An end
  // still to come gives at least 1 and one that has passed 0 or less, which is why "expired" and
  // "expiringSoon" cannot both be true.
  const daysLeft = end === undefined ? undefined : Math.ceil((end - now) / DAY);
  return {
    title: nurseScopeOption(level).title,
    level,
    needsReview: level === 'facility',
    isDefault: scope.isDefault === true,
    expired: end !== undefined && end <= now,
    daysLeft,
    expiringSoon: daysLeft !== undefined && daysLeft >= 1 && daysLeft <= 30,
  };
}

export function matchesNurseScopeFilter(
  row: NurseScopeRow | undefined,
  filter: string | undefined,
  options: { now?: number } = {},
): boolean {
  if (!row) return false;
  const { level, isDefault, expired, expiringSoon } = describeNurseScope(row, options);
  if (filter === 'undecided') return isDefault;
  // Takes in those whose end has passed, not just those within 30 days of it.
  if (filter === 'expiring') return expired || expiringSoon;
  return (NURSE_SCOPE_LEVELS as readonly unknown[]).includes(filter) ? level === filter : true;
}

const MOST_WORDS = 6;

export function matchesNurseSearch(row: NurseScopeRow | undefined, query: string): boolean {
  // Words after the sixth are ignored. A blank query leaves no words and matches everything, even
  // a missing row.
  const words = query.trim().toLowerCase().split(/\s+/).filter(Boolean).slice(0, MOST_WORDS);
  if (words.length === 0) return true;
  if (!row) return false;
  const { firstName, lastName, employeeId, role, email, departmentNames = [], wardNames = [] } = row;
  const text = [firstName, lastName, employeeId, role, email, ...departmentNames, ...wardNames]
    .filter(Boolean)
    .join(' ')
    .toLowerCase();
  // Each word may match in a different field and in the middle of a word: "kila surg" finds Kila
  // of Surgery.
  return words.every(word => text.includes(word));
}

/** What is sent: the levels as a list, and never a single one beside it. */
export function scopeBody({ level, levels, ...rest }: NurseScope): Fields {
  // An empty list counts as not given here. With no single level either, the body has no "levels"
  // key.
  const chosen = levels?.length ? levels : level ? [level] : undefined;
  return { ...rest, ...(chosen && { levels: chosen }) };
}
