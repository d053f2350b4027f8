/*
 * Shows an indicator as a percentage, with its numerator and denominator where there are any, and
 * marks it when its value passes a limit.
 */
import { formatIndicatorPercent, formatNumeratorOfDenominator, type ReportIndicator } from './reportFormats';
import './reports.css';

interface IndicatorCellProps {
  of?: ReportIndicator | null;
  warnAbove?: number;
  warnBelow?: number;
}

/** A rate with the numbers it comes from. */
export function IndicatorCell({ of, warnAbove = Infinity, warnBelow = -Infinity }: IndicatorCellProps) {
  const value = of?.value;
  // The limits themselves do not warn: with `warnAbove` 85, 85 stays unmarked and 86 is marked.
  const warns = typeof value === 'number' && (value > warnAbove || value < warnBelow);
  const parts = formatNumeratorOfDenominator(of);
  return (
    <span className="rp-indicator" data-warning={warns || undefined}>
      <b>{formatIndicatorPercent(of)}</b>
      {parts && <small>{parts}</small>}
    </span>
  );
}
