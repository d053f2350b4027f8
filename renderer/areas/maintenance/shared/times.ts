import { formatOpsDayMonth, wallTimeOf } from '#core/display/facilityTime';
import type { MaintenanceBootstrap } from '../services/maintenanceRecords';

/** "5 Mar, 14:30" on the facility's clock, or on this computer's without a zone; empty for what is no moment. */
export function formatMaintenanceWhen(moment: string | null | undefined, zone?: string): string {
  const wall = wallTimeOf(moment, zone);
  return wall ? `${formatOpsDayMonth(wall.day)}, ${wall.time}` : '';
}

/** "Tom Aihi, 5 Mar, 14:30"; whichever there is. */
export const byWhom = (name: string, moment: string | undefined, zone?: string): string =>
  [name, formatMaintenanceWhen(moment, zone)].filter(Boolean).join(', ');

/** The places of the facility that somebody may choose from, each once. */
export const placeNames = (places: MaintenanceBootstrap['places'] | undefined): string[] => [
  ...new Set([...(places?.departments ?? []), ...(places?.wards ?? []), ...(places?.other ?? [])]),
];

/** The text up to its first full stop or line break, cut to fit a title. */
export function firstSentence(text: string, most = 44): string {
  const sentence = (/^[^.\n]*/.exec(text.trim())?.[0] ?? '').trim();
  return sentence.length > most ? `${sentence.slice(0, most - 3).trim()}...` : sentence;
}
