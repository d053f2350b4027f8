/*
 * Turns provider figures into display text, a colour tone and totals, without state or requests.
 */
import { narrowLength } from '#core/display/lengths';
import { asNumber } from '#core/kit/answers';
import type { ProviderAnalyticsRow } from '../../services/diagnosticsExchangeService';

/** "59m", "1h 0m", "2d"; a dash where nobody knows. */
export function turnaroundText(minutes: number | undefined): string {
  if (minutes === undefined || !Number.isFinite(minutes)) return '—';
  // Minutes are rounded before the hours are cut: 2879.6 becomes 2880, which is 48 hours and shows
  // as "2d".
  const hours = Math.floor(Math.round(minutes) / 60);
  // From 48 hours on, whole days are shown, rounded to the nearest: 60 hours is 2.5 days and gives
  // "3d".
  return hours < 48 ? narrowLength(minutes) : `${Math.round(hours / 24)}d`;
}

/**
 * Limits belong to the better tone: 90 is good, 60 is warning, 59.9 is critical.
 */
export const onTimeTone = (rate: number): string =>
  rate >= 90 ? 'good' : rate >= 60 ? 'warning' : 'critical';

/**
 * Values that can't be read as numbers add 0, so one gap doesn't spoil the total.
 */
export const sumOf = (rows: readonly ProviderAnalyticsRow[], field: keyof ProviderAnalyticsRow): number =>
  rows.reduce((sum, row) => sum + (asNumber(row[field]) ?? 0), 0);
