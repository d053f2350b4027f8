import { isBlank } from '#core/kit/answers';

/** "42.5%"; a rate that nothing could be reckoned from is none. */
export const formatReferralRate = (rate: unknown): string => (isBlank(rate) ? '—' : `${rate}%`);

/** "15 min" below an hour, else "3 h". */
export function formatReferralHours(hours: unknown): string {
  if (isBlank(hours)) return '—';
  return Number(hours) < 1 ? `${Math.round(Number(hours) * 60)} min` : `${hours} h`;
}
