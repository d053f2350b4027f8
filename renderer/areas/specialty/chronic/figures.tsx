/*
 * Draws the figures of the chronic care register as React components: a funnel from register to
 * target, a half-circle gauge for the latest blood pressure, a ladder of treatment steps and a
 * strip of readings over time. They keep no state; the verdicts for ladder and strip arrive
 * ready-made from controlRules, while the gauge compares the pressure with its target itself.
 * Colours, mark shapes and the default window come from ncdWords, so the figures agree with one
 * another. Funnel, gauge and strip return null when there is nothing to draw, but the ladder is
 * drawn even at step 0.
 */
import { counted } from '#core/display/counts';
import { formatDay, timeNow } from '#core/kit/dates';
import { markPath } from '#ui/charts/timeChartRules';
import { PageCard } from '#ui/page/PageCard';
import { CascadeFunnel } from '../shared/CascadeFunnel';
import type { NcdReadingsRow, ReadingPoint, TreatmentStep } from './controlRules';
import { PROTOCOL_STEPS, READING_SOURCES, shapeOf, TONES, TREATMENT_TARGETS, WINDOW_DAYS } from './ncdWords';
import './chronic.css';

/**
 * Milliseconds in a day; a timestamp divided by this and floored becomes a whole UTC day number.
 */
const DAY = 86_400_000;
/**
 * The dash stands in for a division by zero: 0 of 0 gives —, 45 of 60 gives 75%.
 */
const percent = (part: number, whole: number) => (whole === 0 ? '—' : `${Math.round((100 * part) / whole)}%`);

/** The shapes of the marks, by where the readings come from. */
export const SourceLegend = ({ sources }: { sources: readonly string[] }) => (
  <span className="nc-sources">
    {[...new Set(sources)].map(source => (
      <span key={source}>
        <svg width={12} height={12} aria-hidden="true">
          <path d={markPath(shapeOf(source), 6, 6, 3.4)} />
        </svg>{' '}
        {READING_SOURCES.label(source) || 'other source'}
      </span>
    ))}
  </span>
);

interface ControlCascadeProps {
  totals: { total: number; unknown: number; controlled: number; overdue: number };
  /**
   * Changes the label alone: the totals must already be counted over the same window.
   */
  windowDays?: number;
  /**
   * Left undefined, both the treatment bar and the coverage sentence are omitted; a 0 is shown as
   * a real count.
   */
  onTreatment?: number;
}

/** How many of a register get as far as their target. */
export function ControlCascade({ totals, windowDays = WINDOW_DAYS, onTreatment }: ControlCascadeProps) {
  const { total, unknown, controlled, overdue } = totals;
  // From here on the whole register can be a divisor. measured can still be 0, and then the
  // control rate reads —.
  if (total === 0) return null;
  // With 200 in total, 50 unknown and 90 controlled, 150 are measured: coverage is 75%, the
  // control rate 60%, and 45% of everyone is at target.
  const measured = total - unknown;
  // The spoken label is built from this same array, so bars and words cannot drift apart.
  const steps = [
    { key: 'total', label: 'On the register', value: total, tone: '#64748b' },
    ...(onTreatment === undefined
      ? []
      : [{ key: 'treated', label: 'On treatment', value: onTreatment, tone: '#2781e6' }]),
    {
      key: 'measured',
      label: `Reading in ${Math.round(windowDays / 30)} months`,
      value: measured,
      tone: '#4599f6',
    },
    { key: 'controlled', label: 'At target', value: controlled, tone: TONES.good },
  ];
  return (
    <PageCard title="Control cascade" tools={<span className="nc-hint">{total} on the register</span>}>
      <CascadeFunnel
        steps={steps}
        label={`Control cascade: ${steps.map(each => `${each.label} ${each.value}`).join(', ')}.`}
      />
      <p className="nc-foot">
        {onTreatment !== undefined && `Treatment coverage ${percent(onTreatment, total)} · `}
        measurement coverage {percent(measured, total)} · control rate {percent(controlled, measured)} of
        those measured ({percent(controlled, total)} of everyone) · {overdue}{' '}
        {overdue === 1 ? 'review' : 'reviews'} overdue.
      </p>
    </PageCard>
  );
}

/**
 * Turns a share of the half circle into an SVG point around the centre 100,92. Share 0 is the left
 * end, 0.5 the top, 1 the right end: radius 80 gives 20.0 92.0, then 100.0 12.0, then 180.0 92.0.
 * The sine is subtracted because y grows downwards in SVG.
 */
const polar = (share: number, radius: number) => {
  const angle = Math.PI * (1 - share);
  return `${(100 + radius * Math.cos(angle)).toFixed(1)} ${(92 - radius * Math.sin(angle)).toFixed(1)}`;
};

/** Bands above the lowest end, in mmHg from the target. */
const PRESSURE_BANDS = [
  { from: -60, to: 0, color: TONES.good, label: 'At target' },
  { from: 0, to: 20, color: '#f59e0b', label: 'Above target' },
  { from: 20, to: 40, color: TONES.danger, label: 'High' },
  { from: 40, to: 60, color: '#991b1b', label: 'Severe' },
] as const;
/**
 * Half the width of the scale in mmHg. It has to match the outer ends of PRESSURE_BANDS, or the
 * arcs would no longer fill the half circle.
 */
const REACH = 60;

/**
 * The first band whose upper end lies above the pressure wins, so the bands must stay in rising
 * order. For a target of 140, 139 is at target, 140 above target, 160 high and 180 severe; from
 * 200 on nothing matches and the last band is taken.
 */
export const pressureBand = (systolic: number, target: number) =>
  PRESSURE_BANDS.find(({ to }) => systolic < target + to) ?? PRESSURE_BANDS[3];

export interface GaugeReading {
  systolic?: number;
  diastolic?: number;
  target: { systolic?: number; diastolic?: number };
  /**
   * May be empty: the gauge then shows no day and doesn't call the reading old.
   */
  at: string;
  source: string;
}

/** The latest pressure against the patient's target; one from before the window says so. */
export function BloodPressureTargetGauge({ of }: { of: GaugeReading }) {
  const { systolic, diastolic, target, at, source } = of;
  // Here least is the upper limit of the diastolic pressure, 90 where no target is given. A
  // missing systolic target has no such default and hides the gauge.
  const { systolic: most, diastolic: least = 90 } = target;
  if (!systolic || !diastolic || !most) return null;
  // The band looks at the systolic pressure alone, isMet below at both.
  const band = pressureBand(systolic, most);
  // Where the needle stands, clamped so that it stays on the arc. For 152 against 140 it is (152 -
  // 140 + 60) / 120 = 0.6; 230 would give 1.25 and is drawn at 1.
  const share = Math.min(1, Math.max(0, (systolic - most + REACH) / (2 * REACH)));
  // Takes a distance from the target, not a pressure: 0 gives 0.5, which is why the tick for the
  // target stands at the top.
  const shareOf = (mmHg: number) => (mmHg + REACH) / (2 * REACH);
  // Both values must lie strictly below their limits: 138/92 against 140/90 is not met, and the
  // numbers turn red although the systolic band is the first.
  const isMet = systolic < most && diastolic < least;
  const isOld = at !== '' && timeNow().getTime() - Date.parse(at) > WINDOW_DAYS * DAY;
  // A value equal to its limit counts as missing it, in step with the strict comparisons above.
  const compared = (value: number, limit: number) => (value < limit ? 'below' : 'at or above');
  return (
    <figure className="nc-gauge" data-old={isOld || undefined}>
      <svg
        viewBox="0 0 200 116"
        role="img"
        aria-label={`Latest blood pressure ${systolic} over ${diastolic}, target below ${most} over ${least}. ${band.label}.`}
      >
        {PRESSURE_BANDS.map(({ from, to, color, label }) => (
          <path
            key={label}
            data-here={label === band.label || undefined}
            stroke={color}
            d={`M${polar(shareOf(from), 80)}A80 80 0 0 1 ${polar(shareOf(to), 80)}`}
          />
        ))}
        <path className="nc-tick" d={`M${polar(0.5, 70)}L${polar(0.5, 92)}`} />
        <path className="nc-needle" d={`M${polar(share, 58)}L${polar(share, 74)}`} />
        <text x={20} y={108} textAnchor="middle">
          {most - REACH}
        </text>
        <text x={180} y={108} textAnchor="middle">
          {most + REACH}
        </text>
        <text
          className="nc-pressure"
          x={100}
          y={78}
          textAnchor="middle"
          style={{ fill: isMet ? TONES.good : TONES.danger }}
        >
          {systolic}/{diastolic}
        </text>
        <text x={100} y={93} textAnchor="middle">
          mmHg · {band.label.toLowerCase()}
        </text>
        <text x={100} y={111} textAnchor="middle">
          Target below {most}/{least}
        </text>
      </svg>
      <figcaption>
        <span data-tone={systolic < most ? 'good' : 'danger'}>
          systolic {systolic} {compared(systolic, most)} {most}
        </span>
        <span data-tone={diastolic < least ? 'good' : 'danger'}>
          diastolic {diastolic} {compared(diastolic, least)} {least}
        </span>
        {at && (
          <span>
            taken {formatDay(at)}
            {source && ` · ${READING_SOURCES.label(source)}`}
          </span>
        )}
        {isOld && <b>Older than {WINDOW_DAYS / 30} months: it decides nothing any more.</b>}
      </figcaption>
    </figure>
  );
}

/** Where the treatment stands in the protocol, and whether it goes on. */
export function TreatmentStepLadder({ of }: { of: TreatmentStep }) {
  const { target, step, isAbove, takesMore } = of;
  // Step 2 above target proposes 3. On the last step there is nothing left to propose, and with
  // medicines from elsewhere the count of steps is no sure base for a proposal.
  const next = isAbove && !takesMore && step < PROTOCOL_STEPS ? step + 1 : undefined;
  // Numbered from 1, so that step 0 marks none of them as done or current.
  const steps = Array.from({ length: PROTOCOL_STEPS }, (_, at) => at + 1);
  const name = TREATMENT_TARGETS.label(target);
  const agents = (count: number) => (count === PROTOCOL_STEPS ? 'add-on or refer' : counted(count, 'agent'));
  // Undefined must be kept apart from false: without a deciding reading the ladder stays neutral
  // and claims neither side.
  const standing = isAbove === undefined ? '' : `, ${isAbove ? 'above' : 'at'} target`;
  return (
    <div className="nc-ladder" data-tone={isAbove === undefined ? 'neutral' : isAbove ? 'danger' : 'good'}>
      <ol aria-label={`${name}: step ${step} of ${PROTOCOL_STEPS}${standing}.`}>
        {steps.map(each => (
          <li
            key={each}
            title={`Step ${each}: ${agents(each)}`}
            data-done={each <= step || undefined}
            data-now={each === step || undefined}
            data-next={each === next || undefined}
          >
            {each}
          </li>
        ))}
      </ol>
      <p>
        {name} ·{' '}
        {step > 0
          ? `On step ${step} of ${PROTOCOL_STEPS}, as prescribed here`
          : takesMore
            ? 'No medicine prescribed here yet'
            : 'No medicine recorded for this yet'}
        {isAbove && takesMore && <b>Above target — also takes medicines from elsewhere</b>}
        {next && <b>Above target — step {next} is the protocol’s next move</b>}
      </p>
    </div>
  );
}

/**
 * Null is tested first, or a reading that decides nothing would come out red.
 */
const toneOf = ({ ok }: ReadingPoint) => (ok === null ? 'neutral' : ok ? 'good' : 'danger');
const lastWords = ({ text, ok }: ReadingPoint) =>
  `latest ${text} ${ok === null ? 'not used for control' : ok ? 'at target' : 'above target'}`;
/**
 * Height of one row in SVG units; label, line and marks of a row are placed from lane * LANE.
 */
const LANE = 26;
/**
 * Ends of the time axis in a drawing 700 wide; the space left of 150 belongs to the row labels.
 */
const [LEFT, RIGHT] = [150, 690];

interface StripProps {
  /**
   * Each row needs at least one point, the newest last, as readingRows delivers them: the spoken
   * label reads the last one unchecked.
   */
  rows: readonly NcdReadingsRow[];
  windowDays?: number;
  today?: number;
}

/** All readings on one line of time, each in the colour of its verdict. */
export function ReadingsAgainstTargetStrip({
  rows,
  windowDays = WINDOW_DAYS,
  today = timeNow().getTime(),
}: StripProps) {
  const points = rows.flatMap(row => row.points);
  if (points.length === 0) return null;
  // Whole days, so readings of one day share one x. Each day must be parseable: a single NaN would
  // pass through Math.min into every position.
  const days = points.map(({ at }) => Math.floor(Date.parse(at) / DAY));
  const now = Math.floor(today / DAY);
  const first = Math.min(...days);
  const last = Math.max(now, ...days);
  // At least 1, because readings from today alone would otherwise make x divide by zero.
  const span = Math.max(1, last - first);
  // With the first reading 300 days ago and none after today, the day 180 days ago lies at 150 +
  // 540 * 120 / 300 = 366.
  const x = (day: number) => LEFT + ((RIGHT - LEFT) * (day - first)) / span;
  // The window is shaded if some reading is older than this day; otherwise the whole strip lies
  // inside it.
  const begin = now - windowDays;
  // Two rows give 60; the viewBox adds 30 below for the captions of the axis.
  const bottom = rows.length * LANE + 8;
  const count = (n: number) => counted(n, 'reading');
  const words = rows.map(
    row => `${row.label}: ${count(row.points.length)}, ${lastWords(row.points.at(-1)!)}`,
  );
  return (
    <PageCard title="Readings against target" tools={<span className="nc-hint">{count(points.length)}</span>}>
      <svg
        className="nc-strip"
        viewBox={`0 0 700 ${bottom + 30}`}
        role="img"
        aria-label={`${words.join('. ')}.`}
      >
        {begin > first && (
          <>
            <rect className="nc-window" x={x(begin)} y={0} width={RIGHT - x(begin)} height={bottom} />
            <path className="nc-begin" d={`M${x(begin)} 0V${bottom}`} />
            <text x={x(begin) + 4} y={bottom + 12}>
              counts for control →
            </text>
          </>
        )}
        {rows.map((row, lane) => (
          <g key={row.condition}>
            <text x={0} y={lane * LANE + 21}>
              {row.label.length > 22 ? `${row.label.slice(0, 21)}…` : row.label}
            </text>
            <path className="nc-lane" d={`M${LEFT} ${lane * LANE + 17}H${RIGHT}`} />
            {row.points.map((point, at) => (
              <path
                // biome-ignore lint/suspicious/noArrayIndexKey: two readings can be alike
                key={at}
                fill={TONES[toneOf(point)]}
                d={markPath(
                  shapeOf(point.source),
                  x(Math.floor(Date.parse(point.at) / DAY)),
                  lane * LANE + 17,
                  4,
                )}
              >
                <title>{`${point.text}, ${formatDay(point.at)}`}</title>
              </path>
            ))}
          </g>
        ))}
        <text x={LEFT} y={bottom + 26}>
          {formatDay(first * DAY)}
        </text>
        <text x={RIGHT} y={bottom + 26} textAnchor="end">
          today
        </text>
      </svg>
      <p className="nc-foot">
        <span data-tone="good">met target</span> <span data-tone="danger">above target</span>{' '}
        <span data-tone="neutral">not used for control</span>{' '}
        <SourceLegend sources={points.map(({ source }) => source)} />
      </p>
    </PageCard>
  );
}
