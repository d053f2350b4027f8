import { asNumber } from '#core/kit/answers';
import type { ProviderAnalyticsRow } from '../../services/diagnosticsExchangeService';

/** "59m", "1h 0m", "2d"; a dash where nobody knows. */
export function turnaroundText(minutes: number | undefined): string {
  if (minutes === undefined || !Number.isFinite(minutes)) return '—';
  const whole = Math.round(minutes);
  if (whole < 60) return `${whole}m`;
  const hours = Math.floor(whole / 60);
  return hours < 48 ? `${hours}h ${whole % 60}m` : `${Math.round(hours / 24)}d`;
}

export const onTimeTone = (rate: number): string =>
  rate >= 90 ? 'good' : rate >= 60 ? 'warning' : 'critical';

export const sumOf = (rows: readonly ProviderAnalyticsRow[], field: keyof ProviderAnalyticsRow): number =>
  rows.reduce((sum, row) => sum + (asNumber(row[field]) ?? 0), 0);
