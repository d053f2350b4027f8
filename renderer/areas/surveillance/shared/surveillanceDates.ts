import { type DateValue, parseMoment } from '#core/kit/dates';

const formats = new Map<string, Intl.DateTimeFormat>();

/** Dates of the surveillance screens are written alike for all countries: "03 November 2026". */
export function formatSurveillanceDate(
  value: DateValue,
  month: 'long' | 'short' = 'long',
  missing = '—',
): string {
  const date = parseMoment(value);
  if (!date) return missing;
  const known =
    formats.get(month) ?? new Intl.DateTimeFormat('en-WS', { day: '2-digit', month, year: 'numeric' });
  formats.set(month, known);
  return known.format(date);
}
