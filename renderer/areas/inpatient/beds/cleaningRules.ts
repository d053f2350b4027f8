import { parseMoment, timeNow } from '#core/kit/dates';
import type { Bed } from '../services/bedManagementService';
import type { Priority } from './transferRules';

/** Whole minutes since the patient left, where that is known. */
export function minutesWaiting(bed: Bed, now = timeNow().getTime()): number | undefined {
  const left = parseMoment(bed.departedAt || bed.updatedAt);
  return left && Math.max(0, Math.round((now - left.getTime()) / 60_000));
}

export function cleaningPriority(bed: Bed, now?: number): Priority {
  if (bed.terminalClean) return 'high';
  const minutes = minutesWaiting(bed, now) ?? 0;
  if (minutes > 30) return 'high';
  return minutes > 15 ? 'medium' : 'low';
}

const ORDER: readonly Priority[] = ['high', 'medium', 'low'];

/** What others wait for most comes first; of the same urgency, who has waited longest. */
export const cleaningOrder = (beds: readonly Bed[], now?: number): Bed[] =>
  beds.toSorted(
    (a, b) =>
      ORDER.indexOf(cleaningPriority(a, now)) - ORDER.indexOf(cleaningPriority(b, now)) ||
      (minutesWaiting(b, now) ?? 0) - (minutesWaiting(a, now) ?? 0),
  );
