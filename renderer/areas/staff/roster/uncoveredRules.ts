/*
 * Turns uncovered shifts into the wording shown for them: a heading with counts, a reason, the
 * time to the start and the outcome of a no-show check. The heading and the reason both rely on
 * isFreed, so a row counted as freed is also one that shows its reason instead of "Never filled".
 */
import type { UncoveredShift } from '../services/rosterService';
import { isFreed, UNCOVERED_REASONS } from '../vocabulary';
import { countOf } from './rosterRules';

export type Scope = 'unit' | 'all';

export const needsAttention = ({ slaTier }: UncoveredShift): boolean =>
  ['critical', 'urgent'].includes(slaTier);

/** "12 uncovered shifts on this unit in the next 28 days · 2 freed after being filled · 3 need attention now" */
export function uncoveredHeading(rows: readonly UncoveredShift[], scope: Scope): string {
  const freed = rows.filter(isFreed).length;
  const urgent = rows.filter(needsAttention).length;
  const place = scope === 'unit' ? 'on this unit' : 'facility-wide';
  return [
    `${countOf(rows.length, 'uncovered shift')} ${place} in the next 28 days`,
    freed > 0 && `${freed} freed after being filled`,
    urgent > 0 && `${urgent} need${urgent === 1 ? 's' : ''} attention now`,
  ]
    .filter(Boolean)
    .join(' · ');
}

export const reasonLabel = (row: UncoveredShift): string =>
  isFreed(row) ? UNCOVERED_REASONS.label(row.reason) : 'Never filled';

/**
 * Unknown hours give an empty text. Below 48 the hours are rounded, so 47.6 reads "48h"; from 48
 * on days are, so 60 hours is 2.5 and reads "3 days".
 */
export function startsIn(hours: number | undefined): string {
  if (hours === undefined) return '';
  if (hours < 0) return 'Already started';
  return hours < 48 ? `Starts in ${Math.round(hours)}h` : `Starts in ${Math.round(hours / 24)} days`;
}

export function noShowResult(flagged: number): string {
  if (flagged === 0) return 'No unattended shifts found.';
  return `${countOf(flagged)} nobody clocked in for ${flagged === 1 ? 'has' : 'have'} been freed and added below.`;
}
