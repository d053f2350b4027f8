/** "42.5%"; a rate that nothing could be reckoned from is none. */
export const formatReferralRate = (rate: number | null | undefined): string =>
  rate === undefined || rate === null ? '—' : `${rate}%`;

/** "15 min" below an hour, else "3 h". */
export function formatReferralHours(hours: number | null | undefined): string {
  if (hours === undefined || hours === null) return '—';
  return hours < 1 ? `${Math.round(hours * 60)} min` : `${hours} h`;
}
