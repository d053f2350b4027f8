import { Skeleton } from '@mantine/core';
import { IconChevronRight, IconRefresh } from '@tabler/icons-react';
import type { CSSProperties, KeyboardEvent, ReactNode } from 'react';
import { CHART_THEME } from './chartTheme';
import type { PriorComparison } from './reportFormats';
import './reports.css';

export type ReportTone = 'default' | 'good' | 'warn' | 'alert';

const TONE_COLOURS: Record<ReportTone, string> = {
  default: CHART_THEME.primary,
  good: CHART_THEME.positive,
  warn: CHART_THEME.warning,
  alert: CHART_THEME.alert,
};

const ARROWS = { up: '▲', down: '▼', flat: '■' };

interface AnalyticsKpiTileProps {
  label: string;
  value: ReactNode;
  unit?: string;
  delta?: Partial<PriorComparison> | null;
  /** Drawn as a line; one point alone draws none. */
  spark?: readonly unknown[];
  tone?: ReportTone;
  loading?: boolean;
  empty?: boolean;
  onClick?: () => void;
  /** The value as a bar, with the person's own limits as marks on it. */
  bar?: { value: number | null | undefined; most: number; limits?: readonly number[] };
  /** How the value stands to them: "Above the limit of 85 %". */
  state?: string;
  /** Where a click leads: "Emergency waits". */
  way?: string;
  /** It could not be loaded, which is not zero; a click tries again. */
  error?: unknown;
  onRetry?: () => void;
}

/** One figure, how it changed and stands to its limits, and the way to what is behind it. */
export function AnalyticsKpiTile(props: AnalyticsKpiTileProps) {
  const { label, value, unit, delta, spark = [], tone = 'default', loading, error, bar, way } = props;
  const isEmpty = props.empty || Boolean(error);
  const onClick = error && props.onRetry ? props.onRetry : props.onClick;
  const state = error ? 'Could not be loaded' : props.state;
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    onClick?.();
  };
  const at = (part: number) => `${Math.max(0, Math.min(100, (part / (bar?.most || 1)) * 100))}%`;
  return (
    <div
      className="rp-tile"
      data-tone={isEmpty || loading ? undefined : tone}
      style={{ '--rp-tone': TONE_COLOURS[tone] } as CSSProperties}
      {...(onClick && { role: 'button', tabIndex: 0, onClick, onKeyDown: press })}
    >
      <span className="rp-label">{label}</span>
      <span className="rp-value">
        {loading ? (
          <Skeleton width={60} height={22} />
        ) : (
          <>
            {isEmpty ? '—' : (value ?? '—')}
            {unit && !isEmpty && value !== undefined && value !== null && <small> {unit}</small>}
            {delta && !isEmpty && <Delta of={delta} />}
          </>
        )}
      </span>
      {bar && (
        <span className="rp-bar" aria-hidden>
          {!isEmpty && typeof bar.value === 'number' && <i style={{ width: at(bar.value) }} />}
          {bar.limits?.map(limit => (
            <b key={limit} style={{ left: at(limit) }} />
          ))}
        </span>
      )}
      {spark.length > 1 && !loading && <Sparkline points={spark} />}
      {state !== undefined && <span className="rp-state">{state}</span>}
      {(way || (error && props.onRetry)) && onClick ? (
        <span className="rp-way">
          {error ? 'Try again' : way}
          {error ? <IconRefresh size={14} /> : <IconChevronRight size={14} />}
        </span>
      ) : null}
    </div>
  );
}

function Delta({ of }: { of: Partial<PriorComparison> }) {
  const direction = of.direction ?? 'flat';
  return (
    <em data-better={of.isImprovement} data-direction={direction}>
      {ARROWS[direction]} {of.label ?? `${of.value}%`}
    </em>
  );
}

const WIDTH = 120;
const HEIGHT = 28;

function Sparkline({ points }: { points: readonly unknown[] }) {
  const values = points.map(point => Number(point) || 0);
  const least = Math.min(...values);
  const span = Math.max(...values) - least || 1;
  const places = values.map((value, at) => [
    (at / (values.length - 1)) * WIDTH,
    HEIGHT - 2 - ((value - least) / span) * (HEIGHT - 4),
  ]) as [number, number][];
  // Each curve leaves and reaches its points level, so that it never swings beyond a value that was measured.
  const line = places.reduce((path, [x, y], at) => {
    const before = places[at - 1];
    if (!before) return `M${x},${y}`;
    const middle = (before[0] + x) / 2;
    return `${path}C${middle},${before[1]} ${middle},${y} ${x},${y}`;
  }, '');
  return (
    <svg className="rp-spark" viewBox={`0 0 ${WIDTH} ${HEIGHT}`} preserveAspectRatio="none" aria-hidden>
      <title>Course</title>
      <path
        d={line}
        fill="none"
        stroke="var(--rp-tone)"
        strokeWidth={1.6}
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}

interface AnalyticsStatCellProps {
  label: string;
  value: ReactNode;
  tone?: ReportTone;
}

/** A small figure inside of a card. */
export function AnalyticsStatCell({ label, value, tone = 'default' }: AnalyticsStatCellProps) {
  return (
    <div className="rp-cell">
      <span>{label}</span>
      <b style={tone === 'default' ? undefined : { color: TONE_COLOURS[tone] }}>{value ?? '—'}</b>
    </div>
  );
}
