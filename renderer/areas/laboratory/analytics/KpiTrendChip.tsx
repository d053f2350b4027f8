import { IconArrowDown, IconArrowUp } from '@tabler/icons-react';
import { isGoodTrend, shownTrend, type Trend } from './analyticsRules';
import './analytics.css';

interface KpiTrendChipProps {
  trend?: Trend | null;
  /** A fall is the good news, as of rejected samples. */
  invertColor?: boolean;
}

/** How a figure has changed against the days before. */
export function KpiTrendChip({ trend, invertColor }: KpiTrendChipProps) {
  const shown = shownTrend(trend);
  if (!shown) return null;
  const Arrow = shown.up ? IconArrowUp : IconArrowDown;
  return (
    <span className="lan-trend" data-good={isGoodTrend(shown, invertColor) || undefined}>
      <Arrow size={13} aria-label={shown.up ? 'Up' : 'Down'} />
      {shown.value}% vs prev period
    </span>
  );
}
