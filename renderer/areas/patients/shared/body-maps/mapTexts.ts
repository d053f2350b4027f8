/*
 * Words a body map's dates, sizes, burned parts and mark numbers for reading.
 */
import { type DateValue, formatDay, formatTime, parseMoment } from '#core/kit/dates';
import type { BodyMark } from '../../services/bodyMap';

/** "25 Dec 2026 14:30"; what is no date stays as it is stored. */
export function mapTime(value: DateValue, missing = ''): string {
  const moment = parseMoment(value);
  // An empty or null value gives `missing`, because `||` also passes over ''.
  return moment ? `${formatDay(moment, 'short')} ${formatTime(moment)}` : String(value ?? '') || missing;
}

/** "4.5 × 2 cm", "4.5 cm", or an empty text. */
export function markSize({ lengthCm, widthCm }: BodyMark): string {
  // Without a length, a width alone is not shown.
  if (!lengthCm) return '';
  return widthCm ? `${lengthCm} × ${widthCm} cm` : `${lengthCm} cm`;
}

export const burnedPart = (fraction: number): string => `${Math.round(fraction * 100)}% of region`;

/**
 * Numbers follow list order from 1, so removing a mark renumbers those after it.
 */
export const numbersOf = (marks: readonly BodyMark[] | null | undefined): Map<string, number> =>
  new Map((marks ?? []).map((mark, index) => [mark.id, index + 1]));
