import { formatOpsDayMonth, wallTimeOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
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

/** A moment as a field for day and time holds it, on this computer's clock; now when left out. */
export function toDateTimeLocal(moment?: string): string {
  const wall = wallTimeOf(moment ?? serverNow());
  return wall ? `${wall.day}T${wall.time}` : '';
}

/** What such a field means; null where it is empty. */
export function fromDateTimeLocal(value: string): string | null {
  const date = value ? new Date(value) : undefined;
  return date && !Number.isNaN(date.getTime()) ? date.toISOString() : null;
}

/** "WO 26/0412" as a file: "WO-26-0412.pdf". */
export const fileNameOf = (number: string, before = ''): string =>
  `${before}${number.replace(/\W+/g, '-')}.pdf`;
