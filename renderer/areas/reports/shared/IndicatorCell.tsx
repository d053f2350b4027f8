import { StatTiles } from '#ui/page/StatTiles';
import {
  type CoverageTone,
  formatIndicatorPercent,
  formatNumeratorOfDenominator,
  type ReportIndicator,
} from './reportFormats';
import './reports.css';

interface IndicatorCellProps {
  of?: ReportIndicator | null;
  warnAbove?: number;
  warnBelow?: number;
}

/** A rate with the numbers it comes from. */
export function IndicatorCell({ of, warnAbove = Infinity, warnBelow = -Infinity }: IndicatorCellProps) {
  const value = of?.value;
  const warns = typeof value === 'number' && (value > warnAbove || value < warnBelow);
  const parts = formatNumeratorOfDenominator(of);
  return (
    <span className="rp-indicator" data-warning={warns || undefined}>
      <b>{formatIndicatorPercent(of)}</b>
      {parts && <small>{parts}</small>}
    </span>
  );
}

interface WorkforceTileProps {
  label: string;
  value: string | number | null | undefined;
  note?: string;
  tone?: CoverageTone;
}

export function WorkforceTile({ label, value, note, tone = 'none' }: WorkforceTileProps) {
  const color = tone === 'none' ? undefined : tone;
  return <StatTiles most={1} tiles={[{ label, value: value ?? null, detail: note, color }]} />;
}
