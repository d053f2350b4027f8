/*
 * Puts the greeting and the day's summary into words for the supervisor's page, from plain values
 * alone.
 */
import { counted } from '#core/display/counts';
import type { MaintenanceHome } from '../services/maintenanceRecords';

/** By the facility's clock, in minutes since midnight. */
export function greeting(minutes: number): string {
  if (minutes < 720) return 'Good morning';
  return minutes < 1080 ? 'Good afternoon' : 'Good evening';
}

/** What the day brings, in a sentence or three. */
export function summaryOf(
  { counts, servicing }: Pick<MaintenanceHome, 'counts' | 'servicing'>,
  today: string,
): string {
  // Names the first and counts the rest: three overdue may read "Chiller and 2 more overdue." An
  // empty list gives undefined, which the filter below removes, so no sentence is left half said.
  const named = (state: string, [first, ...others]: typeof servicing) =>
    first &&
    `${first.asset || 'Servicing'}${others.length > 0 ? ` and ${others.length} more` : ''} ${state}.`;
  return [
    `${counted(counts.newSince, 'new request')} since yesterday.`,
    counts.emergency > 0 && `${counts.emergency} emergency open.`,
    named(
      'overdue',
      servicing.filter(({ nextDue }) => nextDue < today),
    ),
    named(
      'due today',
      servicing.filter(({ nextDue }) => nextDue === today),
    ),
  ]
    .filter(Boolean)
    .join(' ');
}
