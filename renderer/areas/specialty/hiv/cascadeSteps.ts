import { parseDay, today } from '#core/kit/dates';
import type { HivCohort } from '../services/hivRecords';

/** Those who took a step and not the next one. */
export type Missing = 'notOnArt' | 'lost' | 'early' | 'noViralLoad' | 'notSuppressed';

interface Step {
  key: string;
  label: string;
  tone: string;
  count: (cohort: HivCohort) => number;
  missing?: Missing;
  missingLabel?: string;
  what?: string;
}

export const CASCADE_STEPS: readonly Step[] = [
  {
    key: 'enrolled',
    label: 'Enrolled in care',
    tone: 'gray-6',
    count: ({ onArt, preArt }) => onArt + preArt,
  },
  {
    key: 'onArt',
    label: 'On ART',
    tone: 'blue-7',
    count: ({ onArt }) => onArt,
    missing: 'notOnArt',
    missingLabel: 'not on ART yet',
    what: 'Enrolled, and without treatment so far; the longest first.',
  },
  {
    key: 'active',
    label: 'Retained in care',
    tone: 'blue-5',
    count: ({ active }) => active,
    missing: 'lost',
    missingLabel: 'lost to follow-up',
  },
  {
    key: 'eligible',
    label: 'On ART ≥ 6 months',
    tone: 'blue-4',
    count: ({ vlEligible }) => vlEligible,
    missing: 'early',
    missingLabel: 'on ART for less',
    what: 'Their first viral load is due after six months.',
  },
  {
    key: 'tested',
    label: 'Viral load in 12 months',
    tone: 'teal-6',
    count: ({ vlDone12m }) => vlDone12m,
    missing: 'noViralLoad',
    missingLabel: 'without a viral load',
    what: 'None was measured in the last 12 months; the longest due first.',
  },
  {
    key: 'suppressed',
    label: 'Virally suppressed',
    tone: 'green-6',
    count: ({ vlSuppressed }) => vlSuppressed,
    missing: 'notSuppressed',
    missingLabel: 'not suppressed',
    what: 'The last viral load was 1000 or more; the longest due first.',
  },
];

/** "86%", or a dash where there is nobody to count against. */
export const share = (part: number, of: number): string =>
  of === 0 ? '—' : `${Math.round((100 * part) / of)}%`;

/** Whole days since the day on which somebody was expected; 0 for today and later. */
export function daysLate(day: string): number {
  const [due, now] = [parseDay(day), parseDay(today())];
  return due && now ? Math.max(0, Math.round((now.getTime() - due.getTime()) / 86_400_000)) : 0;
}
