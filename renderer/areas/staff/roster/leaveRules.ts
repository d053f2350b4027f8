/*
 * Words a leave request for the screen and decides its place in the list. Dates arrive as ISO
 * text: they are parsed for counting days and compared as plain text for order. The impact
 * preview, fetched elsewhere and handed in, drives both the sorting and the list of shifts left
 * empty, and the notice after a decision takes its tone from how many shifts were vacated.
 */
import { formatDay, hospitalDay, parseDay } from '#core/kit/dates';
import type { LeaveRequest } from '../services/leaveRequest';
import type { LeaveImpactPreview } from '../services/rosterService';
import { countOf, type Notice, weekdayAndDay } from './rosterRules';

export const leaveName = ({ staffName, staffEmail, staffId }: LeaveRequest): string =>
  staffName || staffEmail || staffId || 'Unknown staff';

const DAY = 86_400_000;

/** "3 Mar 2026 → 5 Mar 2026 · 3 day(s)" */
export function leaveDates({ startDate, endDate }: Pick<LeaveRequest, 'startDate' | 'endDate'>): string {
  const [start, end] = [parseDay(startDate), parseDay(endDate)];
  if (!start) return 'Dates unavailable';
  const until = end && endDate !== startDate ? ` → ${formatDay(endDate)}` : '';
  // Both ends count: 3 to 5 March is two days apart, so 2 + 1 = 3. Rounding takes up odd hours,
  // and the floor of 1 keeps an end before its start from giving zero or less. Without a readable
  // end there is no count.
  const days = end && Math.max(1, Math.round((end.getTime() - start.getTime()) / DAY) + 1);
  return `${formatDay(startDate)}${until}${days ? ` · ${days} day(s)` : ''}`;
}

/** Its days have gone: nobody can decide on it any more. */
export const isPast = ({ startDate, endDate }: LeaveRequest, day = hospitalDay()): boolean => {
  const last = endDate || startDate;
  return last !== '' && last < day;
};

const SEVERITIES = ['critical', 'thin', 'none'];
/**
 * Critical weighs 0, thin 1, none 2. An unknown severity or a preview that isn't there weighs 3,
 * so it sorts behind those that are known.
 */
const weight = (impact: LeaveImpactPreview | undefined) => {
  const found = SEVERITIES.indexOf(impact?.worstSeverity ?? '');
  return found < 0 ? SEVERITIES.length : found;
};

/** Those that wait come first, the worst for the wards before the others. */
export const leaveInOrder = (
  requests: readonly LeaveRequest[],
  impactOf: (request: LeaveRequest) => LeaveImpactPreview | undefined,
): LeaveRequest[] =>
  requests.toSorted(
    (a, b) =>
      Number(b.status === 'pending') - Number(a.status === 'pending') ||
      weight(impactOf(a)) - weight(impactOf(b)) ||
      a.startDate.localeCompare(b.startDate),
  );

/** The shifts that would have nobody, as the question before a decision names them. */
export const emptyShifts = ({ shifts }: LeaveImpactPreview): string[] =>
  shifts
    .filter(({ severity }) => severity === 'critical')
    .map(({ shiftDate, shiftLabel, roleRequired }) =>
      // Whoever is rung last may stand there without a role.
      [`${weekdayAndDay(shiftDate)}, ${shiftLabel}`, roleRequired].filter(Boolean).join(': '),
    );

export type LeaveDecision = 'approved' | 'approved_pending_cover' | 'rejected';
const SAID: Readonly<Record<LeaveDecision, string>> = {
  approved: 'Request approved.',
  approved_pending_cover: 'Request approved — cover still needed.',
  rejected: 'Request rejected.',
};

/**
 * A rejection that vacated nothing carries no detail; an approval that vacated nothing says so.
 */
export function decidedNotice(decision: LeaveDecision, vacated: number): Notice {
  const freed = `${countOf(vacated, 'rostered shift')} freed and now showing on the Roster Board's uncovered list.`;
  return {
    kind: vacated > 0 ? 'warn' : 'info',
    text: SAID[decision],
    detail: vacated > 0 ? freed : decision === 'rejected' ? undefined : 'No rostered shifts were affected.',
  };
}
