import { timeNow } from '#core/kit/dates';
import type { HandedOut } from '../services/handedOut';
import { dispensingStatusTone } from '../vocabulary';

/** How long something has waited for its patient. */
export const UNCOLLECTED_AGING_BUCKETS = [
  { value: 'recent', label: '0–2 days', color: 'good' },
  { value: 'moderate', label: '3–7 days', color: 'warning' },
  { value: 'overdue', label: '> 7 days', color: 'critical' },
] as const;

export type AgingBucket = (typeof UNCOLLECTED_AGING_BUCKETS)[number]['value'];

/** Whole days since it was dispensed; undefined where nobody wrote down when. */
export function daysWaiting({ dispensedAt }: HandedOut, now = timeNow().getTime()): number | undefined {
  const days = Math.floor((now - Date.parse(dispensedAt)) / 86_400_000);
  return Number.isNaN(days) ? undefined : Math.max(0, days);
}

export function bucketOf(item: HandedOut, now?: number): AgingBucket {
  const days = daysWaiting(item, now) ?? 0;
  return days <= 2 ? 'recent' : days <= 7 ? 'moderate' : 'overdue';
}

/** Nobody comes for these, whatever time they bear. */
const NOT_READY = /discontinued|cancel|hold|held|return|pending|error/i;

/** What became of something that was dispensed, in a word and its colour. */
export function historyStatus(item: HandedOut): { label: string; color: string; isWaiting: boolean } {
  if (item.isCollected) return { label: 'Collected', color: 'neutral', isWaiting: false };
  if (item.dispensedAt && !NOT_READY.test(item.status))
    return item.staysHere
      ? { label: item.staysHere, color: 'critical', isWaiting: false }
      : { label: 'Awaiting Pickup', color: 'warning', isWaiting: true };
  return { label: item.status, color: dispensingStatusTone(item.status), isWaiting: false };
}
