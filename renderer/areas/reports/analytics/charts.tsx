/*
 * Draws the charts of the reports with Mantine, from rows that callers have already prepared.
 * Shared settings for lines, bars, axes, tooltips and threshold lines are spread into each chart
 * first, and what a chart sets afterwards overrides them. Single series over time go through
 * `Area`; bars and the pair of series build on the Mantine charts directly. Data flows one way,
 * from props to drawing: no chart here holds state or fetches anything, and colours come from the
 * theme, the rules or the caller.
 */
import '@mantine/charts/styles.css';
import { AreaChart, BarChart, CompositeChart } from '@mantine/charts';
import { asText } from '#core/kit/answers';
import { CHART_THEME, CHART_TOOLTIP_STYLE } from '../shared/chartTheme';
import { formatDayMonth, formatWholeDollars, toFiniteNumber } from '../shared/reportFormats';
import { agingColour, hourLabel } from './analyticsRules';

/** What all charts of the reports have in common: quiet lines, small labels, nothing that moves. */
const common = {
  gridAxis: 'x',
  tickLine: 'none',
  gridColor: CHART_THEME.gridStroke,
  textColor: CHART_THEME.axisLabel,
  strokeDasharray: '0',
} as const;
/**
 * For the charts made with `Area`. Dots show only under the pointer, unless a chart turns them on
 * through `more`.
 */
const line = {
  ...common,
  curveType: 'monotone',
  strokeWidth: 2,
  withDots: false,
  activeDotProps: { r: 4 },
  fillOpacity: 0.32,
  areaProps: { isAnimationActive: false },
} as const;
/**
 * Only the upper corners are rounded. The cast keeps the radius a tuple of four, where a plain
 * array would widen to `number[]`. A chart that sets its own `barProps` replaces this object whole
 * and must switch the animation off again.
 */
const bars = {
  ...common,
  barProps: { radius: [3, 3, 0, 0] as [number, number, number, number], isAnimationActive: false },
};

/** Small, and dark enough to be read. */
const tick = { fontSize: 11, fill: 'var(--mantine-color-gray-7)' };
/**
 * `more` is spread last, so it can also replace the width or the tick style. The width is fixed in
 * pixels and has to fit the longest label.
 */
const axis = (width: number, more: object = {}) => ({ width, tick, ...more });
/**
 * For counts: without this a small range could get ticks such as 0.5.
 */
const wholeNumbers = axis(32, { allowDecimals: false });

/**
 * Words a position on the x axis.
 */
type Label = (value: string) => string;
/**
 * Words a value, on the y axis or in the tooltip.
 */
type Shown = (value: number) => string;

/** The dark box of every report, with the value as the chart words it. */
const tooltip = (shown: Shown, name?: string, label?: Label) => ({
  ...CHART_TOOLTIP_STYLE,
  // The pair is the value and the name beside it. `own` is the key of the series in the data, so a
  // chart whose keys mean nothing to a reader has to pass `name`.
  formatter: (value: unknown, own: unknown) => [shown(Number(value)), name ?? String(own)],
  ...(label && { labelFormatter: (value: unknown) => label(String(value)) }),
});
/**
 * Groups thousands, so 1234 reads "1,234".
 */
const plain: Shown = value => value.toLocaleString('en');

/** A dashed line across the chart with its word, which stays readable on any colour. */
const mark = (
  y: number,
  value: string,
  colour: string,
  position: 'insideTopRight' | 'insideBottomLeft' = 'insideTopRight',
) => ({
  y,
  color: colour,
  strokeDasharray: '4 4',
  label: {
    value,
    position,
    fontSize: 10,
    fill: colour === CHART_THEME.alert ? colour : 'var(--mantine-color-gray-8)',
  },
});

/**
 * The rows carry their position under `x` and their value under a key that the chart names.
 */
interface SeriesProps {
  data: readonly object[];
  height: number;
}

/** One series as a filled area. */
function Area(
  props: SeriesProps & {
    /**
     * The key in each row that holds the value to draw.
     */
    field: string;
    name: string;
    colour: string;
    /**
     * Words the value in the tooltip alone; the y axis has its own formatter in `yAxis`.
     */
    shown?: Shown;
    /**
     * Used for the ticks and for the heading of the tooltip, so that both read alike.
     */
    label?: Label;
    /**
     * Replaces the default as a whole: an axis given here allows decimals again unless it says
     * otherwise.
     */
    yAxis?: object;
    /**
     * Spread last, so it overrides anything set by `Area` itself.
     */
    more?: object;
  },
) {
  // With no settings of its own, a chart shows whole counts.
  const { data, height, field, name, colour, shown = plain, label, yAxis = wholeNumbers, more } = props;
  // The rows are copied into a new array because the props are readonly and the chart's type asks
  // for a mutable one.
  return (
    <AreaChart
      {...line}
      h={height}
      data={[...data]}
      dataKey="x"
      series={[{ name: field, label: name, color: colour }]}
      yAxisProps={yAxis}
      xAxisProps={{ tick, ...(label && { tickFormatter: label }) }}
      tooltipProps={tooltip(shown, name, label)}
      {...more}
    />
  );
}

export interface OccupancyPoint {
  x: string;
  value: number | null;
}

/** How full the beds were, with the limit from which somebody has to act. */
export function OccupancyTrendChart(props: {
  data: readonly OccupancyPoint[];
  /**
   * In percent. Left out, no line is drawn; a threshold of 0 would still draw one.
   */
  threshold?: number;
  height?: number;
  xFormatter?: Label;
}) {
  const { data, threshold, height = 220, xFormatter } = props;
  // The axis asks for 0 to 100 rather than fitting the data, so a week around 60% does not look
  // full.
  return (
    <Area
      data={data}
      height={height}
      field="value"
      name="Occupancy"
      colour={CHART_THEME.primary}
      shown={value => `${value}%`}
      label={xFormatter}
      yAxis={axis(38, { domain: [0, 100], tickFormatter: (value: number) => `${value}%` })}
      more={
        threshold === undefined
          ? undefined
          : {
              referenceLines: [mark(threshold, `Escalate ${threshold}%`, CHART_THEME.alert)],
            }
      }
    />
  );
}

/** Waits by the hour at which people came; those above the target are red. */
export function EdWaitByHourChart(props: {
  data: readonly { hour: number | string; value: number | null }[];
  /**
   * A wait equal to the target still counts as met: with 30, a bar of 30 keeps its colour and 31
   * turns red.
   */
  threshold?: number;
  height?: number;
  /**
   * The unit after the number in the tooltip, such as "47 min" with "min"; without one the space
   * is trimmed away.
   */
  valueLabel?: string;
}) {
  const { data, threshold, height = 220, valueLabel = '' } = props;
  // Hours become labels before drawing, so 7 stands as "07:00". With a single series the tooltip
  // needs no name, so both the name and the separator are emptied. Where labels are too close,
  // they are skipped at even steps from the first.
  return (
    <BarChart
      {...bars}
      h={height}
      data={data.map(({ hour, value }) => ({ x: hourLabel(hour), value }))}
      dataKey="x"
      series={[{ name: 'value', color: CHART_THEME.primary }]}
      getBarColor={value =>
        threshold !== undefined && value > threshold ? CHART_THEME.alert : CHART_THEME.primary
      }
      fillOpacity={0.88}
      xAxisProps={{ interval: 'equidistantPreserveStart', minTickGap: 8, tick }}
      yAxisProps={axis(32)}
      tooltipProps={{
        ...tooltip(plain),
        formatter: value => [`${value} ${valueLabel}`.trim(), ''],
        separator: '',
      }}
      referenceLines={
        threshold === undefined
          ? undefined
          : [mark(threshold, `Target ${threshold}`, CHART_THEME.secondary, 'insideBottomLeft')]
      }
    />
  );
}

export const RegistrationsChart = ({ data }: { data: readonly { x: string; registered: number }[] }) => (
  <Area data={data} height={280} field="registered" name="Registered" colour={CHART_THEME.primary} />
);

/**
 * The series are stacked in their order, outpatients on top, so only that part gets round corners.
 * The function replaces the shared `barProps`, which is why it repeats the animation setting.
 */
export const AdmissionsMixChart = (props: {
  data: readonly { x: string; inpatient: number; outpatient: number }[];
}) => (
  <BarChart
    {...bars}
    h={240}
    type="stacked"
    data={[...props.data]}
    dataKey="x"
    series={[
      { name: 'inpatient', label: 'Inpatient', color: CHART_THEME.primary },
      { name: 'outpatient', label: 'Outpatient', color: CHART_THEME.positive },
    ]}
    barProps={({ name }) => ({
      isAnimationActive: false,
      radius: name === 'outpatient' ? [3, 3, 0, 0] : 0,
    })}
    xAxisProps={{ tick }}
    yAxisProps={wholeNumbers}
    tooltipProps={CHART_TOOLTIP_STYLE}
  />
);

/**
 * A count that is no number is drawn as 0, so the curve has a point for each row.
 */
export const CriticalTrendChart = ({ points }: { points: readonly { date: string; count: unknown }[] }) => (
  <Area
    height={220}
    field="count"
    name="Critical"
    colour={CHART_THEME.alert}
    data={points.map(({ date, count }) => ({ x: formatDayMonth(date), count: toFiniteNumber(count) ?? 0 }))}
  />
);

export const RegistrySeriesChart = (props: {
  data: readonly { x: string; value: number }[];
  /**
   * The caller picks the colour, as the same chart serves different registries.
   */
  colour: string;
}) => <Area data={props.data} height={220} field="value" name="Count" colour={props.colour} />;

/** Month by month, with their mean as a dashed line. */
export function RevenueTrendChart({ data }: { data: readonly { x: string; revenue: number }[] }) {
  // Dividing by at least 1 gives 0 for an empty list and not NaN. Revenues of 100, 200 and 600
  // give a mean of 300.
  const mean = data.reduce((sum, { revenue }) => sum + revenue, 0) / (data.length || 1);
  // The line for the mean is left out when the mean is 0 or less. `moneyTick` is declared further
  // down, which works because it is read only when the chart renders, after the module has loaded.
  return (
    <Area
      data={data}
      height={260}
      field="revenue"
      name="Revenue"
      colour={CHART_THEME.primary}
      shown={formatWholeDollars}
      yAxis={axis(56, { tickFormatter: moneyTick })}
      more={{
        withDots: true,
        dotProps: { r: 3 },
        activeDotProps: { r: 5 },
        ...(mean > 0 && {
          // The present month has only begun: its curve falls through whatever stands at the right.
          referenceLines: [mark(mean, 'Mean', CHART_THEME.secondary, 'insideBottomLeft')],
        }),
      }}
    />
  );
}

/** Thousands without decimals: "K2k". */
const moneyTick = (value: number): string =>
  value >= 1_000 ? `${formatWholeDollars(value / 1_000)}k` : formatWholeDollars(value);

/** What is owed by the time since it was due, each age in its colour. */
export const ArAgingChart = ({ data }: { data: readonly { bucket: string; amount: number }[] }) => (
  <BarChart
    {...bars}
    h={240}
    type="stacked"
    data={data.map(({ bucket, amount }, at) => ({ x: bucket, [`age${at}`]: amount }))}
    dataKey="x"
    series={data.map(({ bucket }, at) => ({
      name: `age${at}`,
      label: 'Outstanding',
      color: agingColour(bucket),
    }))}
    xAxisProps={{ tick }}
    yAxisProps={axis(56, { tickFormatter: moneyTick })}
    tooltipProps={tooltip(formatWholeDollars, 'Outstanding')}
  />
);

interface DualSeries {
  /**
   * The field in the rows, and also the name by which the tooltip finds the label again; the two
   * series need different keys.
   */
  key: string;
  label: string;
  colour: string;
}

interface DualSeriesAreaChartProps {
  data: readonly object[];
  /**
   * Parts left out are filled in. A part passed as undefined is not, since the spread lays it over
   * the default.
   */
  series1?: Partial<DualSeries>;
  series2?: Partial<DualSeries>;
  height?: number;
  /**
   * Words both the ticks and the heading of the tooltip.
   */
  xFormatter?: Label;
  /**
   * Has no default: without it the axis keeps to whole numbers, with it decimals are allowed.
   */
  yFormatter?: Shown;
  tooltipFormatter?: Shown;
  /**
   * Without a label the line reads "Threshold" and its value, such as "Threshold 80".
   */
  threshold?: { value: number; label?: string };
}

/** Two series over one time: the first as an area, the second as a line over it. */
export function DualSeriesAreaChart(props: DualSeriesAreaChartProps) {
  const { data, height = 260, xFormatter, yFormatter, tooltipFormatter = plain, threshold } = props;
  // Defaults first, then what the caller gave: `{ label: 'Beds' }` still reads the field `a` in
  // the primary colour.
  const first = { key: 'a', label: 'A', colour: CHART_THEME.primary, ...props.series1 };
  const second = { key: 'b', label: 'B', colour: CHART_THEME.secondary, ...props.series2 };
  return (
    <CompositeChart
      {...common}
      h={height}
      data={[...data]}
      dataKey="x"
      series={[
        { name: first.key, label: first.label, color: first.colour, type: 'area' },
        { name: second.key, label: second.label, color: second.colour, type: 'line' },
      ]}
      curveType="monotone"
      strokeWidth={2}
      withDots={false}
      activeDotProps={{ r: 4 }}
      areaProps={{ isAnimationActive: false }}
      lineProps={{ isAnimationActive: false }}
      withLegend
      legendProps={{ verticalAlign: 'top', align: 'right' }}
      xAxisProps={{ tick, ...(xFormatter && { tickFormatter: xFormatter }) }}
      yAxisProps={axis(38, yFormatter ? { tickFormatter: yFormatter } : { allowDecimals: false })}
      tooltipProps={{
        ...tooltip(tooltipFormatter, undefined, xFormatter),
        // Takes the place of the formatter from `tooltip`, which knows one name at most. The chart
        // hands over the key of the series, and the matching label is looked up; a key that fits
        // neither is shown as it is.
        formatter: (value, name) => [
          tooltipFormatter(Number(value)),
          [first, second].find(({ key }) => key === name)?.label ?? asText(name),
        ],
      }}
      referenceLines={
        threshold && [
          mark(threshold.value, threshold.label ?? `Threshold ${threshold.value}`, CHART_THEME.alert),
        ]
      }
    />
  );
}
