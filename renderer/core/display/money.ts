import { asNumber } from '#core/kit/answers';
import { getCurrency } from '#core/session/sessionStore';
import { CURRENCY_SYMBOLS } from './currencies';

/** What stands before the amounts of this facility, or of another currency. */
export function getCurrencySymbol(currency?: string): string {
  const code = currency || getCurrency();
  return CURRENCY_SYMBOLS[code] ?? (code || '$');
}

interface MoneyFormat {
  decimals?: number;
  /** "$12.3K" and "$2.5M", for tiles and axes. */
  compact?: boolean;
  /** Of a record that keeps the currency in which it was written, whatever the facility's is by now. */
  currency?: string;
}

/** An amount as people read it; a missing one is zero, a text that is no number shows a dash. */
export function formatMoney(
  amount: unknown,
  { decimals = 2, compact = false, currency }: MoneyFormat = {},
): string {
  const symbol = getCurrencySymbol(currency);
  const isMissing = amount === undefined || amount === null || amount === '';
  const value = isMissing ? 0 : asNumber(amount);
  if (value === undefined) return `${symbol}—`;
  if (compact) {
    if (value >= 1_000_000) return `${symbol}${(value / 1_000_000).toFixed(1)}M`;
    return value >= 1_000 ? `${symbol}${(value / 1_000).toFixed(1)}K` : `${symbol}${value}`;
  }
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return symbol + value.toLocaleString('en-US', digits);
}
