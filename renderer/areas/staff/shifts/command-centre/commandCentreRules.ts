import { formatDay, toIsoDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { onCallDay } from '../../services/onCallDay';
import type { RosterViolation, UncoveredShift } from '../../services/rosterService';
import { RULE_CODES, UNCOVERED_REASONS } from '../../vocabulary';

/** What must be filled first. */
const TIERS = ['critical', 'urgent', 'soon', 'normal'];
const place = ({ slaTier }: UncoveredShift) => {
  const found = TIERS.indexOf(slaTier);
  return found < 0 ? TIERS.length : found;
};

export function gapsInOrder(gaps: readonly UncoveredShift[]): UncoveredShift[] {
  const until = ({ hoursUntilShift }: UncoveredShift) => hoursUntilShift;
  return gaps.toSorted((a, b) => {
    const [first, second] = [until(a), until(b)];
    if (place(a) !== place(b)) return place(a) - place(b);
    if (first !== undefined && second !== undefined) return first - second;
    return a.shiftDate.localeCompare(b.shiftDate);
  });
}

/** "started", "within the hour", "in 20h", "in 3d" */
export function untilText(hours: number | undefined): string {
  if (hours === undefined) return '';
  if (hours < 0) return 'started';
  if (hours < 1) return 'within the hour';
  return hours < 24 ? `in ${Math.round(hours)}h` : `in ${Math.round(hours / 24)}d`;
}

/** A code of the server in words; a sentence stays one. */
export function codeInWords(code: string): string {
  if (RULE_CODES.has(code)) return RULE_CODES.label(code);
  if (UNCOVERED_REASONS.has(code)) return UNCOVERED_REASONS.label(code);
  return /^[A-Z0-9_]+$/.test(code) || /^[a-z0-9_]+$/.test(code) ? inWords(code.toLowerCase()) : code;
}

interface RatioRow {
  measurable: boolean;
  compliant: boolean;
  shortfall?: number;
}

/** How often there were too few nurses, as far as anybody can tell. */
export function wardSafety(rows: readonly RatioRow[]) {
  const measured = rows.filter(row => row.measurable);
  const breaches = measured.filter(row => !row.compliant);
  return {
    total: rows.length,
    measured: measured.length,
    breaches: breaches.length,
    worstShortfall: Math.max(0, ...breaches.map(({ shortfall = 0 }) => shortfall)),
  };
}

export interface Hppd {
  measurable: boolean;
  hppd?: number;
  workedHours?: number;
  patientDays?: number;
  measuredDays?: number;
  unmeasurableDays?: number;
}

/** Nursing hours per patient day of several wards together. */
export function joinHppd(wards: readonly Hppd[]): (Hppd & { wardCount: number }) | undefined {
  if (wards.length === 0) return undefined;
  if (wards.length === 1) return { ...wards[0]!, wardCount: 1 };
  const sum = (name: 'workedHours' | 'patientDays' | 'measuredDays' | 'unmeasurableDays') =>
    wards.reduce((total, ward) => total + (ward[name] ?? 0), 0);
  const [workedHours, patientDays, measuredDays] = [
    sum('workedHours'),
    sum('patientDays'),
    sum('measuredDays'),
  ];
  return {
    measurable: measuredDays > 0,
    hppd: patientDays > 0 ? Math.round((workedHours / patientDays) * 100) / 100 : undefined,
    workedHours: Math.round(workedHours * 10) / 10,
    patientDays,
    measuredDays,
    unmeasurableDays: sum('unmeasurableDays'),
    wardCount: wards.length,
  };
}

export function hppdText({
  measurable,
  hppd,
  measuredDays = 0,
  unmeasurableDays = 0,
  wardCount,
}: Hppd & { wardCount: number }): string {
  if (!measurable || measuredDays === 0 || hppd === undefined)
    return 'Hours per patient day cannot be calculated yet — no day in this period had both worked hours and a patient count.';
  const days = `${wardCount > 1 ? 'ward-day' : 'day'}${measuredDays === 1 ? '' : 's'}`;
  return `${hppd} nursing hours per patient day (over ${measuredDays} ${days}; ${unmeasurableDays} not measurable)`;
}

/** What the rules say to a swap: nobody overrules a blocking one, and a broken one needs a reason. */
export const weigh = (violations: readonly RosterViolation[]) => ({
  isBlocked: violations.some(({ severity }) => severity === 'blocking'),
  needsReason: violations.some(({ severity }) => severity === 'hard'),
});

const PREFIXES: Readonly<Record<string, string>> = { blocking: 'Not possible: ', hard: 'Breaks a rule: ' };

export const violationLine = ({ severity, message, code }: RosterViolation): string =>
  `${PREFIXES[severity] ?? 'Warning: '}${message === code ? codeInWords(code) : message}`;

/** The days whose lists of people on call are shown; until the morning last evening's comes first. */
export function onCallDays(now: Date, morning?: string): string[] {
  const today = toIsoDay(now);
  return [...new Set([onCallDay(now, morning), today])];
}

interface PlannedWard {
  name: string;
  /** The last day that has published shifts. */
  until?: string;
}
/** What it means that nothing is uncovered: a ward without a roster has no gaps either. */
export function coveredText(days: string, lastDay: string, wards: readonly PlannedWard[]): string {
  const short = wards.filter(({ until = '' }) => until < lastDay);
  if (short.length === 0) return `Every shift in the next ${days} days is covered.`;
  const ends = short.map(({ name, until }) =>
    until
      ? `${name || 'Your ward'} has no published shifts after ${formatDay(until)}.`
      : `${name || 'Your ward'} has no published roster for the next ${days} days.`,
  );
  return [wards.some(({ until }) => until) && 'Every published shift is covered.', ...ends]
    .filter(Boolean)
    .join(' ');
}

export const nextYear = (day: string): string => {
  const [year = '', ...rest] = day.split('-');
  const next = `${Number(year) + 1}-${rest.join('-')}`;
  return rest.join('-') === '02-29' ? `${Number(year) + 1}-02-28` : next;
};
