/*
 * Draws the small figures beside a map: a choice of period, a ring of shares, a score bar and bars
 * of cases, in SVG and HTML styled by one sheet. Entries come in as props and go through amountOf
 * before any arithmetic; the lengths of the arcs and the ticks of the axis come from donutSegments
 * and shareAxis. Only the ring keeps state of its own, the arc under the pointer, while the bars
 * put their tip into the page together with the bar.
 */
import { type CSSProperties, type MouseEvent, type ReactNode, useState } from 'react';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { MAP_ANALYTICS_PERIODS } from './mapVocabulary';
import { amountOf, type ChartEntry, donutSegments, shareAxis, tickText } from './widgetRules';
import './map-widgets.css';

interface MapPeriodPickerProps {
  value: string;
  onChange: (period: string) => void;
}

export function MapPeriodPicker({ value, onChange }: MapPeriodPickerProps) {
  // A period that is not on the list is shown as this_month, but onChange is not called for it:
  // the parent keeps its own value until somebody picks another.
  const isKnown = MAP_ANALYTICS_PERIODS.some(period => period.value === value);
  return (
    <PeriodPicker
      value={isKnown ? value : 'this_month'}
      onChange={onChange}
      presets={MAP_ANALYTICS_PERIODS}
      months={false}
      range={false}
    />
  );
}

interface TipProps {
  color: string;
  label: string;
  style?: CSSProperties;
  children: ReactNode;
}

/**
 * The ring passes a fixed position that follows the pointer; the bars pass no style and leave the
 * placing to the stylesheet.
 */
const Tip = ({ color, label, style, children }: TipProps) => (
  <div className="mw-tip" style={style} role="presentation">
    <b>
      <i style={{ background: color }} />
      {label}
    </b>
    {children}
  </div>
);

interface ActiveCasesDonutProps {
  data?: readonly ChartEntry[];
  size?: number;
  thickness?: number;
  /** In the middle of the ring. */
  children?: ReactNode;
}

/** The diseases among the active cases. */
export function ActiveCasesDonut({ data = [], size = 220, thickness = 42, children }: ActiveCasesDonutProps) {
  // The index of the arc in data, with the pointer in window coordinates; that is why the tip is
  // positioned as fixed.
  const [hover, setHover] = useState<{ at: number; x: number; y: number }>();
  // A stroke lies half on each side of its radius: with 220 and 42 the radius is 89, and 89 + 21
  // reaches just to the edge at 110.
  const radius = (size - thickness) / 2;
  // Each arc is a full circle with one dash of its length and a gap for the rest. At radius 89 the
  // way around is about 559, so a quarter is a dash of 140 and a gap of 419. The negative offset
  // moves the dash on to its start, and the turn by -90 degrees lets the first begin at the top.
  const around = 2 * Math.PI * radius;
  const ring = { r: radius, cx: size / 2, cy: size / 2, fill: 'none' };
  // When data gets shorter under a resting pointer, the index finds nothing and the tip goes away.
  const chosen = hover && data[hover.at];
  const follow = (at: number) => (event: MouseEvent) => setHover({ at, x: event.clientX, y: event.clientY });
  const words = data.map(({ label, value }) => `${label} ${Math.round(amountOf(value))}%`).join(', ');
  return (
    <div className="mw-donut" style={{ width: size, height: size }}>
      <svg
        width={size}
        height={size}
        viewBox={`0 0 ${size} ${size}`}
        role="img"
        aria-label={words || 'No cases'}
      >
        <circle {...ring} stroke="#F4F5F6" strokeWidth={thickness} />
        {donutSegments(data, around).map(({ entry, length, start }, at) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: only shows what the list beside it says
          <circle
            key={entry.label}
            {...ring}
            stroke={entry.color}
            strokeWidth={hover?.at === at ? thickness + 4 : thickness}
            strokeDasharray={`${length} ${around - length}`}
            strokeDashoffset={-start}
            opacity={hover && hover.at !== at ? 0.4 : 1}
            transform={`rotate(-90 ${size / 2} ${size / 2})`}
            onMouseMove={follow(at)}
            onMouseLeave={() => setHover(undefined)}
          />
        ))}
      </svg>
      {children && <div className="mw-middle">{children}</div>}
      {chosen && (
        <Tip
          color={chosen.color}
          label={chosen.label}
          style={{ position: 'fixed', left: hover.x, top: hover.y - 10 }}
        >
          {Math.round(amountOf(chosen.value))}% of active cases
        </Tip>
      )}
    </div>
  );
}

interface RiskScoreBarProps {
  label: string;
  region?: string;
  value: number | string;
  color: string;
}

export function RiskScoreBar({ label, region, value, color }: RiskScoreBarProps) {
  // The number and the width of the bar share this limit: 130 is shown as 100%, -5 as 0%.
  const shown = Math.max(0, Math.min(100, amountOf(value)));
  const name = region ? `${label} — ${region}` : label;
  return (
    <div className="mw-risk" style={{ '--tone': color } as CSSProperties}>
      <span>{name}</span>
      <b>{shown}%</b>
      <div className="mw-track">
        <i style={{ width: `${shown}%` }} />
      </div>
      <Tip color={color} label={name}>
        {shown}% risk score
      </Tip>
    </div>
  );
}

/** Cases side by side, on an axis of round numbers. */
export function CaseShareBars({ data = [] }: { data?: readonly ChartEntry[] }) {
  const axis = shareAxis(data.map(({ value }) => amountOf(value)));
  // The last tick is the full width, so the axis needs at least one. With an end of 200, 50 cases
  // fill a quarter of the track, whatever their share of the total is.
  const end = axis.at(-1)!;
  // With no cases at all the sum is 0; dividing by 1 instead gives shares of 0% rather than NaN.
  const total = data.reduce((sum, { value }) => sum + amountOf(value), 0) || 1;
  return (
    <div className="mw-shares">
      {data.map(({ label, value, color }) => (
        <div key={label} className="mw-share" style={{ '--tone': color } as CSSProperties}>
          <span>{label}</span>
          <div>
            <i style={{ width: `${Math.min(100, (amountOf(value) / end) * 100)}%` }} />
          </div>
          <b>{amountOf(value).toLocaleString('en')}</b>
          <Tip color={color} label={label}>
            <div>Cases: {amountOf(value).toLocaleString('en')}</div>
            <div>Share: {Math.round((amountOf(value) / total) * 100)}% of total</div>
          </Tip>
        </div>
      ))}
      <div className="mw-axis" aria-hidden="true">
        {axis.map(tick => (
          <span key={tick}>{tickText(tick)}</span>
        ))}
      </div>
    </div>
  );
}
