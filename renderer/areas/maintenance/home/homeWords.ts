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
  const due = servicing.filter(({ nextDue }) => nextDue <= today);
  const others = due.length > 1 ? ` and ${due.length - 1} more` : '';
  return [
    `${counted(counts.newSince, 'new request')} since yesterday.`,
    counts.emergency > 0 && `${counts.emergency} emergency open.`,
    due[0] && `${due[0].asset || 'Servicing'}${others} due today.`,
  ]
    .filter(Boolean)
    .join(' ');
}
