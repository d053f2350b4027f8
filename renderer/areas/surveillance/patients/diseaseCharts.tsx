/*
 * Draws the disease charts of the patients page: incidence by day, the mix of active cases, ages
 * and sexes, causes of death, communicable diseases by week, and the outbreak risk of districts.
 * The components get finished rows and do only the last arithmetic, turning counts into lengths,
 * widths and heights. Apart from the hovered slice of the donut they keep no state; a chosen
 * period or facility goes up through a callback and comes back as a prop. Where reports can be
 * missing, null means that nobody reported, and it is kept apart from zero in drawings, tables and
 * hover texts.
 */
import { Select, Tooltip } from '@mantine/core';
import { type CSSProperties, useState } from 'react';
import { counted } from '#core/display/counts';
import { parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { PageCard } from '#ui/page/PageCard';
import { IndexChart } from '../shared/IndexChart';
import { type ChartBox, linePath } from '../shared/indexChartRules';
import { useGeoScope } from '../shared/useGeoScope';
import { FACILITY_TYPE_FILTERS, predictiveRiskLevel, readable, SURVEILLANCE_PERIODS } from '../vocabulary';
import { areaPath } from './areaPath';
import {
  type CauseRow,
  type Demographics,
  type DiseaseWeek,
  INCIDENCE_LEGEND,
  type IncidencePoint,
  incidenceLines,
  type RiskScoreRow,
  type Slice,
} from './patientRules';

/**
 * Hands a colour to the stylesheet as the custom property --tone. The cast is needed because
 * CSSProperties does not know custom properties.
 */
const toned = (color: string, more: CSSProperties = {}) => ({ '--tone': color, ...more }) as CSSProperties;
/**
 * Groups digits by the locale of the browser, so the same count can look different on two
 * machines.
 */
const grouped = (value: number) => value.toLocaleString();

const Legend = ({ entries }: { entries: readonly { label: string; color: string }[] }) => (
  <span className="sp-legend">
    {entries.map(({ label, color }) => (
      <span key={label} className="sp-dot" style={toned(color)}>
        {label}
      </span>
    ))}
  </span>
);

interface PeriodSelectProps {
  /**
   * Ends up in the accessible name, as in "Period: causes of death", which tells apart the selects
   * of two cards on one page.
   */
  of: string;
  period: string;
  onPeriodChange: (period: string) => void;
}

/**
 * A blank period shows as this_month without reporting that upwards. A cleared choice is ignored,
 * so onPeriodChange gets real values only.
 */
const PeriodSelect = ({ of, period, onPeriodChange }: PeriodSelectProps) => (
  <Select
    size="xs"
    w={130}
    aria-label={`Period: ${of}`}
    allowDeselect={false}
    data={SURVEILLANCE_PERIODS}
    value={period || 'this_month'}
    onChange={chosen => chosen && onPeriodChange(chosen)}
  />
);

/**
 * The height of 250 equals the one given to ChartFrame. The bottom of 226 is also the ground for
 * areaPath, so the filled areas close on the lower edge of the box; a different ground would lift
 * them off it or let them run over.
 */
const INCIDENCE: ChartBox = { width: 660, height: 250, left: 40, right: 650, top: 16, bottom: 226 };

interface DiseaseIncidenceTrendsChartProps {
  legend?: typeof INCIDENCE_LEGEND;
  data: readonly IncidencePoint[];
  loading?: boolean;
  facilityType: string;
  /**
   * Gets an empty text, never null, if the select reports no choice.
   */
  onFacilityChange: (type: string) => void;
}

/** How many fell ill each day, by the programme that watches them. */
export function DiseaseIncidenceTrendsChart(props: DiseaseIncidenceTrendsChartProps) {
  // The legend does two jobs: it names the colours in the heading and tells incidenceLines which
  // lines to build, so a caller who passes another one changes both together.
  const { legend = INCIDENCE_LEGEND, data, loading, facilityType, onFacilityChange } = props;
  // Dates and the values of each line run in parallel: position 3 in a line belongs to position 3
  // in dates. The scale runs from 0 to most.
  const { dates, lines, most } = incidenceLines(data, legend);
  // Where the date cannot be parsed its raw text is shown, and failing that an empty text.
  const day = (at: number) =>
    parseMoment(dates[at])?.toLocaleDateString([], { month: 'short', day: 'numeric' }) ?? dates[at] ?? '';
  // A day is silent only if at least one line says null and no line has a number. [null,
  // undefined] gives null, while [null, 3] gives 0, and so does [undefined, undefined], because a
  // value that is merely absent does not say that reports were missing.
  const silent = dates.map((_, at) =>
    lines.some(({ values }) => values[at] === null) &&
    lines.every(({ values }) => (values[at] ?? null) === null)
      ? null
      : 0,
  );
  // The rows are positions, not dates, so that every column, marker and tip can look up its value
  // by the same index. Each line is drawn twice, first as a faint area and then as a stroke, with
  // all areas below all strokes. With a single date the stroke is left out and only the markers
  // can show the value.
  return (
    <ChartFrame
      title="Disease incidence trends"
      detail={
        <>
          New case notifications by programme <Legend entries={legend} />
        </>
      }
      rows={dates.map((_, at) => at)}
      columns={[
        { id: 'day', title: 'Day', value: at => dates[at] },
        ...lines.map(({ label, values }) => ({
          id: label,
          title: label,
          // Only null becomes words here; an undefined value is passed on as it is, whereas the
          // tip counts it as 0.
          value: (at: number) => (values[at] === null ? 'no reports' : values[at]),
        })),
      ]}
      height={250}
      empty={loading ? 'Loading...' : 'No incidence data available'}
      tools={
        <Select
          size="xs"
          w={130}
          aria-label="Facilities of the incidence"
          allowDeselect={false}
          data={FACILITY_TYPE_FILTERS}
          value={facilityType}
          onChange={type => onFacilityChange(type ?? '')}
        />
      }
    >
      <IndexChart
        box={INCIDENCE}
        count={dates.length}
        range={{ from: 0, to: most }}
        dayOf={day}
        reported={silent}
        endsOn={dates.at(-1)}
        mark={(at, { x, y }) =>
          lines.map(({ label, color, values }) => {
            const value = values[at];
            // Compared with null and undefined rather than by truthiness, since a day with 0 cases
            // was reported and must get its marker.
            return value === null || value === undefined ? null : (
              <circle
                key={label}
                cx={x(at)}
                cy={y(value)}
                r={5.5}
                fill={color}
                stroke="#fff"
                strokeWidth={1.5}
              />
            );
          })
        }
        tip={at => (
          <>
            <b>{day(at)}</b>
            {lines.map(({ label, color, values }) => (
              <div key={label} className="sp-dot" style={toned(color)}>
                {label}: {values[at] === null ? 'no reports' : grouped(values[at] ?? 0)}
              </div>
            ))}
          </>
        )}
      >
        {scale => (
          <>
            {lines.map(({ label, color, values }) => (
              <path key={label} d={areaPath(values, scale, INCIDENCE.bottom)} fill={color} opacity={0.08} />
            ))}
            {lines.map(({ label, color, values }) => (
              <path
                key={label}
                d={dates.length > 1 ? linePath(values, scale) : ''}
                fill="none"
                stroke={color}
                strokeWidth={2.5}
              />
            ))}
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}

/**
 * The length of the ring at its resting radius of 35, about 219.9 units of the view box. Shares
 * are turned into dash lengths by it, so it has to change together with that radius.
 */
const AROUND = 2 * Math.PI * 35;

/** Of what those who are ill now are ill. */
export function DiseaseMixDonut({
  categories,
  loading,
}: {
  categories: readonly Slice[];
  /**
   * While true, the rows are withheld from ChartFrame, so that the loading text is used instead of
   * the one for an empty mix.
   */
  loading?: boolean;
}) {
  // The label of the slice under the pointer, set from the ring and from the list alike, so either
  // one highlights both. Labels serve as keys as well and must be unique.
  const [hovered, setHovered] = useState<string>();
  // Arcs are measured against the real sum rather than 100, so shares rounded to 33, 33 and 33
  // still close the ring. The printed percentages are the values as they came.
  const total = categories.reduce((sum, { value }) => sum + value, 0);
  const chosen = categories.find(({ label }) => label === hovered);
  // A running sum: each arc starts where the one before it ended, so the map below has to go
  // through the slices in drawing order.
  let before = 0;
  const arcs = categories.map(slice => {
    const start = before;
    before += slice.value;
    // Values of 60, 30 and 10 give lengths of about 131.9, 66.0 and 22.0, starting at 0, 131.9 and
    // 197.9. A total of 0 gives zeros instead of NaN.
    return {
      ...slice,
      start: total ? (start / total) * AROUND : 0,
      length: total ? (slice.value / total) * AROUND : 0,
    };
  });
  // Each slice is a full circle with one visible dash: the gap after it is as long as the ring,
  // and the negative offset pushes the dash forward to its start. The turn by -90 degrees puts the
  // first slice at twelve o'clock, as a circle's stroke begins at three.
  return (
    <ChartFrame
      title="Disease mix — active cases"
      rows={loading ? [] : categories}
      columns={[
        { id: 'disease', title: 'Disease', value: slice => slice.label },
        { id: 'share', title: 'Share', value: slice => `${slice.value}%` },
      ]}
      height={220}
      empty={
        loading ? 'Loading real-time mix...' : 'No active disease mix data recorded for this facility yet.'
      }
    >
      <div className="sp-mix">
        <svg width={180} height={180} viewBox="0 0 100 100" aria-hidden="true">
          <circle cx={50} cy={50} r={35} fill="none" stroke="#F1F5F9" strokeWidth={10} />
          {arcs.map(({ label, color, start, length }) => (
            <circle
              key={label}
              cx={50}
              cy={50}
              r={hovered === label ? 37 : 35}
              fill="none"
              stroke={color}
              strokeWidth={hovered === label ? 13 : 10}
              strokeDasharray={`${length} ${AROUND}`}
              strokeDashoffset={-start}
              opacity={hovered && hovered !== label ? 0.3 : 1}
              transform="rotate(-90 50 50)"
              onPointerEnter={() => setHovered(label)}
              onPointerLeave={() => setHovered(undefined)}
            />
          ))}
          {chosen && (
            <>
              <text x={50} y={50} textAnchor="middle" fontSize={11} fontWeight={700} fill={chosen.color}>
                {chosen.value}%
              </text>
              <text x={50} y={59} textAnchor="middle" fontSize={6} fill="#475569">
                {chosen.label}
              </text>
            </>
          )}
        </svg>
        <ul>
          {categories.map(({ label, value, color }) => (
            <li
              key={label}
              className="sp-dot"
              style={toned(color, { opacity: hovered && hovered !== label ? 0.4 : 1 })}
              onPointerEnter={() => setHovered(label)}
              onPointerLeave={() => setHovered(undefined)}
            >
              {label} {value}%
            </li>
          ))}
        </ul>
      </div>
    </ChartFrame>
  );
}

/**
 * The order is binding: heights and counts in the chart below are looked up by the position of an
 * entry in this list.
 */
const SEXES = [
  { label: 'Male', color: '#3B82F6', sign: '♂' },
  { label: 'Female', color: '#F472B6', sign: '♀' },
  { label: 'Others', color: '#94A3B8', sign: '⚪' },
];

/**
 * Draws three bars for each age group. Groups and all value lists run in parallel by position, and
 * a missing entry counts as 0.
 */
export function PatientDemographicsChart(props: Demographics) {
  const { groups, maleValues, femaleValues, maleRaw, femaleRaw, unknownRaw, unknownRawValues } = props;
  // Used directly as percentages of the column height, so they must arrive already scaled. The
  // third bar takes its height from unknownRaw and its number from unknownRawValues.
  const heights = [maleValues, femaleValues, unknownRaw];
  const counts = [maleRaw, femaleRaw, unknownRawValues];
  // One count above zero anywhere gives every group its hover box, including groups that are empty
  // themselves; without any, no box is rendered.
  const hasData = counts.flat().some(count => count > 0);
  return (
    <ChartFrame
      title="Patient demographics"
      detail={
        <>
          age & gender <Legend entries={SEXES} />
        </>
      }
      rows={groups.map((_, at) => at)}
      columns={[
        { id: 'group', title: 'Age', value: at => groups[at] },
        ...SEXES.map(({ label }, sex) => ({
          id: label,
          title: label,
          value: (at: number) => counts[sex]![at] ?? 0,
        })),
      ]}
      height={220}
    >
      <div className="sp-columns">
        {groups.map((group, at) => (
          <div key={group}>
            <span>
              {SEXES.map(({ label, color }, sex) => (
                <i key={label} style={toned(color, { height: `${heights[sex]![at] ?? 0}%` })} />
              ))}
            </span>
            <small>{group}</small>
            {hasData && (
              <div className="sp-over">
                <b>{group}</b>
                {SEXES.map(({ label, sign }, sex) => (
                  <div key={label}>
                    {sign} {grouped(counts[sex]![at] ?? 0)}
                  </div>
                ))}
              </div>
            )}
          </div>
        ))}
      </div>
    </ChartFrame>
  );
}

/**
 * Shows each cause as a bar against the largest cause, and in the hover box as a share of all.
 * Values of 50, 30 and 20 give widths of 100%, 60% and 40%, but shares of 50%, 30% and 20%.
 */
export function CauseOfDeathChart({
  causes,
  period,
  onPeriodChange,
}: { causes: readonly CauseRow[] } & Omit<PeriodSelectProps, 'of'>) {
  // At least 1, so that neither an empty list nor one of zeros leads to a division by zero. The
  // same holds for the total.
  const most = Math.max(1, ...causes.map(({ value }) => value));
  const total = Math.max(
    1,
    causes.reduce((sum, { value }) => sum + value, 0),
  );
  // A cause with any deaths gets a bar at least 2% wide: 1 against a largest of 200 would be 0.5%
  // and hardly visible. A value of 0 keeps no bar, so the two stay distinct.
  return (
    <PageCard
      title="Cause of death"
      tools={<PeriodSelect of="causes of death" period={period} onPeriodChange={onPeriodChange} />}
    >
      <div className="sp-bars">
        {causes.map(({ label, value, color }) => (
          <div key={label} style={toned(color)}>
            <span>{label}</span>
            <div>
              <i style={{ width: `${Math.max((value / most) * 100, value > 0 ? 2 : 0)}%` }} />
            </div>
            <b>{grouped(value)}</b>
            <div className="sp-over">
              <b className="sp-dot">{label}</b>
              <div>Cases: {grouped(value)}</div>
              <div>Share: {Math.round((value / total) * 100)}% of total</div>
            </div>
          </div>
        ))}
      </div>
    </PageCard>
  );
}

/**
 * The order in which the parts of a weekly column are rendered. Each key must be a numeric field
 * of DiseaseWeek, as it is used to read the count.
 */
const DISEASES = [
  { key: 'other', label: 'Other', color: '#FBBF24' },
  { key: 'influenza', label: 'Influenza', color: '#F472B6' },
  { key: 'dengue', label: 'Dengue', color: '#3B82F6' },
] as const;
/**
 * Copied before reversing, because reverse works in place and would turn the order of the columns
 * too. Legend, table and hover box use this order.
 */
const DISEASE_LEGEND = [...DISEASES].reverse();

/** New cases of the diseases that spread, week by week. */
export function CommunicableSurveillanceChart({
  weeks,
  data,
}: {
  weeks: readonly string[];
  data: readonly DiseaseWeek[];
}) {
  // The scope picks only the wording of the heading; the numbers are drawn as they were handed in.
  const { isNationalScope } = useGeoScope();
  // The largest weekly total sets the full height, with a silent week counted as 0. Totals of 40,
  // null and 80 give 80, so 20 dengue cases fill 25% of the height.
  const most = data.length > 0 ? Math.max(1, ...data.map(({ total }) => total ?? 0)) : 100;
  // Without data, twelve weeks of zeros keep the frame of the chart, named from weeks or else W1
  // to W12. Their total is 0 and not null, so they are not labelled as weeks without reports.
  const columns: readonly DiseaseWeek[] =
    data.length > 0
      ? data
      : Array.from({ length: 12 }, (_, at) => ({
          label: weeks[at] || `W${at + 1}`,
          total: 0,
          dengue: 0,
          influenza: 0,
          other: 0,
        }));
  return (
    <ChartFrame
      title="Communicable disease surveillance"
      detail={
        <>
          New cases by disease - {isNationalScope ? 'national total' : 'total of your area'}{' '}
          <Legend entries={DISEASE_LEGEND} />
        </>
      }
      rows={columns}
      columns={[
        { id: 'week', title: 'Week from', value: week => week.label },
        ...DISEASE_LEGEND.map(({ key, label }) => ({
          id: key,
          title: label,
          // The total alone says whether a week was reported. When it is null, the counts of the
          // single diseases are not shown as numbers, whatever they hold.
          value: (week: DiseaseWeek) => (week.total === null ? 'no reports' : week[key]),
        })),
        { id: 'total', title: 'Total', value: week => week.total ?? 'no reports' },
      ]}
      height={220}
    >
      <div className="sp-columns" data-stacked>
        {columns.map(week => (
          <div key={week.label}>
            <span>
              {DISEASES.map(({ key, color }) => (
                <i key={key} style={toned(color, { height: `${Math.max((week[key] / most) * 100, 0)}%` })} />
              ))}
            </span>
            <small>{week.total === null ? `${week.label}: no reports` : week.label}</small>
            {week.total !== null && week.total > 0 && (
              <div className="sp-over">
                <b>{week.label}</b>
                {DISEASE_LEGEND.map(
                  ({ key, label }) =>
                    week[key] > 0 && (
                      <div key={key}>
                        {label}: {grouped(week[key])}
                      </div>
                    ),
                )}
                <div className="sp-sum">Total: {grouped(week.total)}</div>
              </div>
            )}
          </div>
        ))}
      </div>
    </ChartFrame>
  );
}

/**
 * Takes the place of a risk level for rows marked isUntold, with the same three fields that the
 * card reads from a level.
 */
const UNTOLD = { label: 'not reported', color: '#64748B', background: '#F1F5F9' };
const spaced = (text: string) => text.replaceAll('_', ' ');
/**
 * Sign and colour go into the row, the arrow into the hover text. More risk is red and less is
 * green.
 */
const TRENDS: Readonly<Record<string, [sign: string, color: string, arrow: string]>> = {
  rising: ['▲', '#dc2626', '↑'],
  declining: ['▼', '#16a34a', '↓'],
};

interface OutbreakRiskScoreCardProps extends Omit<PeriodSelectProps, 'of'> {
  risks: readonly RiskScoreRow[];
  /** What districts are called. */
  names?: ReadonlyMap<string, string>;
}

/**
 * Lists one row per risk, with its level, percentage and bar, and puts the statistics behind it
 * into a tooltip.
 */
export function OutbreakRiskScoreCard(props: OutbreakRiskScoreCardProps) {
  const { risks, names, period, onPeriodChange } = props;
  return (
    <PageCard
      title="Outbreak Risk Score"
      tools={<PeriodSelect of="outbreak risk" period={period} onPeriodChange={onPeriodChange} />}
    >
      <div className="sp-risks">
        {risks.map(risk => {
          const { label, programme, further, total, value, trend, baselineMean } = risk;
          // isUntold is asked first, because the value of such a row would otherwise be rated like
          // a measured one.
          const band = risk.isUntold ? UNTOLD : predictiveRiskLevel(value);
          // An unknown or absent trend falls back to a dash and a level arrow, but these appear
          // only if the row names a trend at all.
          const [sign, signColor, arrow] = TRENDS[trend ?? ''] ?? ['—', '#64748B', '→'];
          // The baseline and the Z-score are compared with undefined, so a measured 0 is still
          // shown, while a total of 0 leaves out the line with the cases.
          const more = (
            <>
              {programme && <b>{spaced(programme)}</b>}
              <div>{risk.isUntold ? `${value}%` : band.label.toUpperCase()} Risk</div>
              {total > 0 && <div>{counted(total, 'case')} this period</div>}
              {baselineMean !== undefined && <div>Baseline avg: {baselineMean}/day</div>}
              {risk.zScore !== undefined && <div>Z-score: {risk.zScore}</div>}
              {trend && (
                <div>
                  Trend: {arrow} {trend}
                </div>
              )}
              {risk.alertMethod && <div>Detection: {spaced(risk.alertMethod)}</div>}
            </>
          );
          // The key joins label and programme, since one district can appear under several
          // programmes; the pair has to be unique. The label is replaced by the district's name
          // where names knows it. The bar stops at 100%, though the number beside it does not: 130
          // would fill the bar and still read 130%.
          return (
            <Tooltip key={`${label} ${programme}`} label={more} position="top-end" multiline>
              <div>
                <p>
                  <b>{names?.get(label) ?? label}</b>
                  {programme && <Tag>{spaced(programme)}</Tag>}
                  {trend && (
                    <span style={{ color: signColor }} title={`Trend: ${trend}`}>
                      {sign}
                    </span>
                  )}
                  <em style={{ color: readable(band.color), background: band.background }}>{band.label}</em>
                  <strong style={{ color: readable(band.color) }}>{value}%</strong>
                </p>
                <div>
                  <i style={{ width: `${Math.min(100, value)}%`, background: band.color }} />
                </div>
                {total > 0 && (
                  <small>
                    {counted(total, 'case')}
                    {baselineMean !== undefined && ` (baseline avg ${baselineMean}/day)`}
                  </small>
                )}
                {further && (
                  <small>
                    {total > 0 && ' · '}Also unusual: {further}
                  </small>
                )}
              </div>
            </Tooltip>
          );
        })}
      </div>
    </PageCard>
  );
}
