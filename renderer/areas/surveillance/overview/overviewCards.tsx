/*
 * Draws the cards of the overview: facility coverage, patient activity, disease mix, outbreak risk
 * and causes of death. The coverage strip and the activity bars receive figures already worked
 * out, while the other three read raw records and scale them here. Those three render nothing when
 * their data is missing or empty, so callers need no check of their own. Colours reach the
 * stylesheet through one custom property, set by `filled`.
 */
import type { CSSProperties } from 'react';
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { PageCard } from '#ui/page/PageCard';
import { predictiveRiskLevel } from '../vocabulary';
import '../facilities/facilities.css';
import { slicePath } from './chartPaths';
import { type ActivityBar, type Coverage, percentOf, shortCount } from './overviewRules';

export { FacilityCensusPanel as DailyCensusPanel } from '../facilities/FacilityCensusPanel';

/**
 * The cast is needed because React's style type does not know custom properties such as `--fill`.
 */
const filled = (color: string, more: CSSProperties = {}) => ({ '--fill': color, ...more }) as CSSProperties;

/**
 * The keys must be fields of Coverage, since the counts are read by them. The order is that of the
 * bar's segments and of the chips.
 */
const STATES = [
  { key: 'fresh', label: 'Fresh', color: '#10B981' },
  { key: 'stale', label: 'Stale', color: '#F59E0B' },
  { key: 'offline', label: 'Offline', color: '#EF4444' },
] as const;

/** Whether the figures below can be believed today. */
export function FacilityCoverageStrip({ coverage }: { coverage: Coverage }) {
  // `percentOf` gives whole numbers, 81 for 97 of 120, and 0 where the total is 0, so an empty
  // coverage draws no segments.
  const states = STATES.map(state => ({
    ...state,
    count: coverage[state.key],
    share: percentOf(coverage[state.key], coverage.total),
  }));
  return (
    <section className="so-coverage" aria-label="Facility Coverage">
      <div>
        <h2>Facility Coverage</h2>
        <p>{counted(coverage.total, 'facility', 'facilities')}</p>
      </div>
      <div className="so-bar">
        {states.map(({ key, label, count, share, color }) => (
          <i key={key} title={`${label}: ${count}`} style={filled(color, { width: `${share}%` })} />
        ))}
      </div>
      <dl className="so-chips">
        {states.map(({ key, label, count, share, color }) => (
          <div key={key} style={filled(color)}>
            <dd>{count}</dd>
            <dt>
              {label} · {share}%
            </dt>
          </div>
        ))}
      </dl>
    </section>
  );
}

/** What happened to patients in the period, as five bars. */
export const ActivityBars = ({ bars, days }: { bars: readonly ActivityBar[]; days: string }) => (
  <PageCard title="Patient Activity">
    <div className="so-bars" role="img" aria-label={bars.map(bar => `${bar.label} ${bar.value}`).join(', ')}>
      {bars.map(({ key, label, text, height, color }) => (
        <div key={key}>
          <b>{text}</b>
          <span>
            <i style={filled(color, { height: `${height}%` })} />
          </span>
          <small>{label}</small>
        </div>
      ))}
    </div>
    <p className="so-note">{days}</p>
  </PageCard>
);

/**
 * Six colours, handed out by position: a seventh disease starts again with the first.
 */
const PALETTE = ['#4599F6', '#10B981', '#F59E0B', '#EF4444', '#8B5CF6', '#64748B'];

/** How cases are spread over diseases. */
export function DiseaseDistributionCard({ data }: { data?: readonly Fields[] }) {
  if (!data?.length) return null;
  const rows = data.map((row, at) => ({
    label: asText(firstOf(row.category, row.name)) || 'Other',
    value: asNumber(row.total) ?? asNumber(row.count) ?? 0,
    color: PALETTE[at % PALETTE.length]!,
  }));
  const total = rows.reduce((sum, { value }) => sum + value, 0);
  // The 1 keeps the divisor above zero when all values are 0. Bars are measured against the
  // largest value, percentages against the total: 30 and 10 give bars of 100% and 33%, but shares
  // of 75.0% and 25.0%.
  const largest = Math.max(...rows.map(({ value }) => value), 1);
  // Runs on from slice to slice, so the rows must be walked in order. Values 30 and 10 cover 0 to
  // 270 and 270 to 360 degrees. A lone disease spans the full 360, which `slicePath` shortens
  // slightly so that its arc does not vanish.
  let angle = 0;
  const slices = rows.map(row => {
    const start = angle;
    angle += total ? (row.value / total) * 360 : 0;
    return { ...row, start, end: angle };
  });
  // SVG paints in document order: the white circle comes after the slices and turns the pie into a
  // ring, and the total is written on top. With a total of 0 there are no slices, and a grey disc
  // takes their place.
  return (
    <PageCard title="Disease Distribution">
      <p className="so-sub">Breakdown by category</p>
      <div className="so-mix">
        <svg width={112} height={112} viewBox="0 0 100 100" aria-hidden="true">
          {total === 0 && <circle cx={50} cy={50} r={42} fill="#E2E8F0" />}
          {slices
            .filter(({ value }) => value > 0)
            .map(({ label, color, start, end }) => (
              <path key={label} d={slicePath(start, end, 42)} fill={color} opacity={0.9} />
            ))}
          <circle cx={50} cy={50} r={26} fill="#fff" />
          <text x={50} y={51} textAnchor="middle" fontSize={14} fontWeight={700} fill="#0f172a">
            {shortCount(total)}
          </text>
          <text x={50} y={62} textAnchor="middle" fontSize={9} fill="#475569">
            cases
          </text>
        </svg>
        <ul>
          {rows.map(({ label, value, color }) => (
            <li key={label} style={filled(color)}>
              <span>{label}</span>
              <b>{value.toLocaleString()}</b>
              <em>{total ? ((value / total) * 100).toFixed(1) : '0.0'}%</em>
              <div>
                <i style={{ width: `${(value / largest) * 100}%` }} />
              </div>
            </li>
          ))}
        </ul>
      </div>
    </PageCard>
  );
}

/** Where an outbreak is likely; the bars are as long as their score is beside the highest. */
export function OutbreakRiskByDistrictCard({ data }: { data?: readonly Fields[] }) {
  if (!data?.length) return null;
  // A score that is not told counts as 0, and the note may stay empty, in which case its element
  // is left out.
  const rows = data.map(row => ({
    label: asText(firstOf(row.region, row.districtCode)) || '—',
    score: asNumber(row.riskScorePercent) ?? asNumber(row.score) ?? 0,
    note: asText(firstOf(row.disease, row.leadingProgramme)),
  }));
  // Taken over all rows, including those past the eighth. Scores of 80 and 40 give bars of 100%
  // and 50%; the 1 prevents a division by zero.
  const highest = Math.max(...rows.map(({ score }) => score), 1);
  // Shows the first eight rows in the order they arrive. Nothing is sorted here, so the caller
  // decides which districts appear.
  return (
    <PageCard title="Outbreak Risk by District" flush>
      {rows.slice(0, 8).map(({ label, score, note }) => {
        // Colour and label follow the score itself, not the bar's length: the longest bar can
        // still belong to a low level.
        const level = predictiveRiskLevel(score);
        return (
          <div key={`${label} ${note}`} className="so-risk">
            <div>
              <b>{label}</b>
              {note && <small>{note}</small>}
            </div>
            <span>
              <i style={filled(level.color, { width: `${(score / highest) * 100}%` })} />
            </span>
            <em>
              {score}%<small>{level.label}</small>
            </em>
          </div>
        );
      })}
    </PageCard>
  );
}

/**
 * Lists the causes in the order received, without a limit. Bars are relative to the largest cause,
 * so 40 and 10 deaths give 100% and 25%.
 */
export function CauseOfDeathBreakdownCard({ data }: { data?: readonly Fields[] }) {
  if (!data?.length) return null;
  const rows = data.map(row => ({
    label: asText(firstOf(row.cause, row.name)) || '—',
    value: asNumber(row.total) ?? asNumber(row.count) ?? 0,
  }));
  const largest = Math.max(...rows.map(({ value }) => value), 1);
  return (
    <PageCard title="Cause of Death Breakdown" flush>
      {rows.map(({ label, value }) => (
        <div key={label} className="so-risk so-cause">
          <b>{label}</b>
          <span>
            <i style={filled('#EF4444', { width: `${(value / largest) * 100}%` })} />
          </span>
          <em>{value.toLocaleString()}</em>
        </div>
      ))}
    </PageCard>
  );
}
