import { IconArrowDownRight, IconArrowUpRight, IconMinus } from '@tabler/icons-react';
import { coverageColor, coveragePercent } from './complianceRules';
import '../programmes.css';

/** The share of facilities that report. */
export function CoverageBar({ percent }: { percent: number | undefined }) {
  const share = coveragePercent(percent);
  const color = coverageColor(share);
  return (
    <span className="spr-coverage" style={{ color: `color-mix(in srgb, ${color} 68%, #000)` }}>
      <span>
        <i style={{ width: `${share}%`, background: color }} />
      </span>
      {share}%
    </span>
  );
}

/** More or fewer than last month. Neither is good by itself: more visits are, more cases are not. */
export function MomTrendIndicator({ direction, pct }: { direction: string; pct: number | undefined }) {
  if (pct === undefined) return <span>—</span>;
  const change = Math.abs(pct);
  const isDown = direction === 'down' || pct < 0;
  const Icon = change === 0 ? IconMinus : isDown ? IconArrowDownRight : IconArrowUpRight;
  return (
    <span className="spr-trend">
      <Icon size={16} aria-hidden />
      {change === 0 ? 'unchanged' : `${isDown ? '−' : '+'}${change.toLocaleString()}%`}
    </span>
  );
}
