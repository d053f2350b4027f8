/*
 * Draws readings as lines and marks in an SVG over a time axis, and offers the same readings as
 * table rows. `TimeChart` gives rows, columns and a summary to `ChartFrame`, and passes its own
 * props on to `Drawing`, which it places inside that frame. `Drawing` has to know its width before
 * it can work out the axes; from then on background, lines, marks and the search under the pointer
 * share one set of scales, so they agree on where a value lies. `TimeStrip` uses the same geometry
 * without frame, axes or hover, and takes its width and both ranges from the caller.
 */
import { useElementSize } from '@mantine/hooks';
import { type PointerEvent, type ReactNode, useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { formatDateTime, timeNow } from '#core/kit/dates';
import { momentColumn } from '#ui/table/columns';
import { ChartFrame } from './ChartFrame';
import { seriesColor } from './chartColors';
import {
  type DrawnPoint,
  drawSeries,
  markPath,
  readableLabels,
  scaleTime,
  scaleValue,
  type TimeSeries,
  type TimeTick,
  timed,
  timeRows,
  timeTicks,
  valueAxis,
  valueTicks,
} from './timeChartRules';
import './time-chart.css';

/** Shaded: what is usual, or what was aimed at. Without one end it reaches to the edge. */
export interface TargetBand {
  from?: number;
  to?: number;
  /**
   * Names the band in the legend; a band with a label brings up the legend row even for a single
   * series.
   */
  label?: string;
}

/**
 * A level drawn across the whole plot. Its value also counts when the value axis is laid out.
 */
export interface ReferenceLine {
  value: number;
  label?: string;
  color?: string;
}

interface TimeChartProps {
  title: string;
  detail?: ReactNode;
  tools?: ReactNode;
  unit: string;
  /**
   * The order matters: the place in the list picks the colour where a series names none, and the
   * first series has its values written above the points, the others below. Keys must differ, as
   * they name the table columns.
   */
  series: readonly TimeSeries[];
  band?: TargetBand;
  lines?: readonly ReferenceLine[];
  /** Ends of the value axis, so that charts can be compared; points beyond them are marked. */
  range?: readonly [least?: number, most?: number];
  /** Milliseconds; else from the first reading to the last. */
  from?: number;
  /**
   * Each end stands by itself: with only `from` given, the right end still follows the last
   * reading.
   */
  to?: number;
  /** In place of hours, days and months: ages, weeks of pregnancy. */
  ticks?: readonly TimeTick[];
  /** Readings farther apart (ms) are not joined; else three times their usual distance. */
  gap?: number;
  /**
   * Pixels for drawing and legend together. At the default 240 a legend takes 24, which leaves 216
   * for the SVG.
   */
  height?: number;
  /** One sentence with what the chart shows. */
  summary?: string;
  empty?: string;
  /** Beside the legend. */
  foot?: ReactNode;
}

/**
 * At most two decimals and no trailing zeros: 7.456 becomes "7.46" and 5.10 becomes "5.1".
 */
const shown = (value: number) => String(Math.round(value * 100) / 100);
/**
 * Turns a colour with its shade into the name of the CSS variable: "red.7" gives
 * `--mantine-color-red-7`.
 */
const cssColor = (color: string) => `var(--mantine-color-${color.replace('.', '-')})`;
/**
 * Legend and drawing must pass the same index, or a name in the legend gets another colour than
 * its line.
 */
const colorOf = (series: TimeSeries, at: number) => cssColor(series.color ?? seriesColor(at));

/**
 * Room at the left for the numbers of the value axis, which end 8 pixels before the plot. `TOP`
 * keeps a strip free for the unit above it.
 */
const LEFT = 44;
const TOP = 18;

/** A point beyond the axis is an arrow at its edge. */
const Mark = ({ of: { x, y, beyond, tone, shape = 'circle' } }: { of: DrawnPoint }) =>
  beyond ? (
    <path className="tc-mark" data-tone={tone} d={`M${x - 5} ${y}h10l-5 ${beyond === 'above' ? -8 : 8}z`} />
  ) : (
    <path className="tc-mark" data-tone={tone} d={markPath(shape, x, y, tone === 'critical' ? 4.5 : 3.2)} />
  );

/** Measured values over a true time axis, with what is usual behind them and the same numbers as a table. */
export function TimeChart(props: TimeChartProps) {
  const { title, unit, series, height = 240, foot, band } = props;
  const rows = useMemo(() => timeRows(series), [series]);
  const hasNotes = rows.some(row => row.notes.length > 0);
  // Relies on `timeRows` putting the latest reading first. Without rows it is undefined, and the
  // summary built from it is not used, because `ChartFrame` then shows the empty text.
  const newest = rows[0];
  // Series without a value at that moment are left out, so an older value is never announced as
  // the last one.
  const latest =
    newest &&
    series
      .filter(({ key }) => newest.values[key] !== undefined)
      .map(({ key, label }) => `${label} ${shown(newest.values[key]!)} ${unit}`)
      .join(', ');
  const count = counted(rows.length, 'reading');
  return (
    <ChartFrame
      title={title}
      detail={props.detail}
      tools={props.tools}
      rows={rows}
      height={height}
      empty={props.empty ?? 'Nothing was measured in this period'}
      summary={
        props.summary ??
        `${title}, ${count}. The last one: ${latest}, ${newest && formatDateTime(newest.time, 'short')}.`
      }
      columns={[
        momentColumn('time', 'Time', (row: (typeof rows)[number]) => row.time),
        ...series.map(({ key, label }) => ({
          id: key,
          title: `${label} (${unit})`,
          // A series that was not measured at this time gives undefined, which the table shows as
          // a dash.
          value: (row: (typeof rows)[number]) => row.values[key],
        })),
        ...(hasNotes
          ? [{ id: 'notes', title: 'Note', value: (row: (typeof rows)[number]) => row.notes.join(' · ') }]
          : []),
      ]}
    >
      <div className="tc-chart">
        <Drawing {...props} height={height - (series.length > 1 || band?.label || foot ? 24 : 0)} />
        {(series.length > 1 || band?.label || foot) && (
          <p className="tc-legend">
            {series.length > 1 &&
              series.map((each, at) => (
                <span key={each.key} style={{ color: colorOf(each, at) }}>
                  ● <b>{each.label}</b>
                </span>
              ))}
            {band?.label && (
              <span>
                <i /> {band.label}
              </span>
            )}
            {foot}
          </p>
        )}
      </div>
    </ChartFrame>
  );
}

function Drawing(props: TimeChartProps & { height: number }) {
  const { series, band, lines = [], range, unit, height, gap } = props;
  const { ref, width } = useElementSize();
  const [hovered, setHovered] = useState<DrawnPoint>();
  const chart = useMemo(() => {
    // The width is 0 until the element has been measured; the right edge would then lie left of
    // the left one.
    if (width === 0) return undefined;
    const all = series.flatMap(({ points }) => timed(points));
    const now = timeNow().getTime();
    // An open end starts at the first reading of the list and the loop widens it, so the order of
    // readings and series does not matter. Readings at 10:00, 8:00 and 12:00 give 8:00 to 12:00.
    // An end given by the caller stays put.
    const time = [props.from ?? all[0]?.time ?? now, props.to ?? all[0]?.time ?? now] as [number, number];
    for (const each of all) {
      if (props.from === undefined) time[0] = Math.min(time[0], each.time);
      if (props.to === undefined) time[1] = Math.max(time[1], each.time);
    }
    // Lines and band ends count like readings, so that the axis can take in a limit that no
    // reading comes near.
    const marks = [...lines.map(line => line.value), band?.from, band?.to];
    const known = [...all.map(({ point }) => point.value), ...marks].filter(
      (value): value is number => typeof value === 'number' && Number.isFinite(value),
    );
    const value = valueAxis(known, range);
    // The 24 pixels at the bottom hold the time labels. A width of 600 gives a plot from 44 to
    // 586, and 542 / 72 asks for about 7.5 ticks.
    const box = { left: LEFT, right: width - 14, top: TOP, bottom: height - 24 };
    const scales = { box, time, value, gap };
    return {
      ...scales,
      ticks: props.ticks ?? timeTicks(time[0], time[1], (box.right - box.left) / 72),
      drawn: series.map(({ points }) => drawSeries(points, scales)),
    };
  }, [series, band, lines, range, gap, width, height, props.from, props.to, props.ticks]);

  const find = (event: PointerEvent<SVGSVGElement>) => {
    const place = event.currentTarget.getBoundingClientRect();
    // The SVG has no `viewBox`, so pixels from its corner are the units in which the points were
    // placed.
    const [x, y] = [event.clientX - place.left, event.clientY - place.top];
    const points = chart?.drawn.flatMap(({ drawn }) => drawn) ?? [];
    const way = (point: DrawnPoint) => Math.hypot(point.x - x, point.y - y);
    const nearest = points.reduce<DrawnPoint | undefined>(
      (best, point) => (best && way(best) <= way(point) ? best : point),
      undefined,
    );
    // Only a point closer than 16 pixels counts. A pointer 9 to the side and 12 below is 15 away
    // and shows the value; 12 and 16 make 20 and clear it.
    setHovered(nearest && way(nearest) < 16 ? nearest : undefined);
  };

  return (
    // Its width is measured first: the legend below stays where it is.
    <div ref={ref} style={{ minHeight: height }}>
      {chart && (
        <svg
          className="tc-svg"
          width={width}
          height={height}
          aria-hidden="true"
          onPointerMove={find}
          onPointerLeave={() => setHovered(undefined)}
        >
          <Ground chart={chart} band={band} lines={lines} unit={unit} />
          {chart.drawn.map(({ line, drawn }, at) => {
            // `drawn` was mapped from `series`, so the same index finds the series of this line.
            const each = series[at]!;
            return (
              <g key={each.key} style={{ color: colorOf(each, at) }}>
                <path className="tc-line" d={line} />
                {drawn.map(point => (
                  <Mark key={`${point.time} ${point.value}`} of={point} />
                ))}
                {readableLabels(drawn, 34).map(point => (
                  <text
                    key={point.time}
                    className="tc-value"
                    data-tone={point.tone}
                    // Beside the axis and not on its numbers.
                    x={Math.max(point.x, chart.box.left + 14)}
                    // Of two lines the lower one has its values below.
                    y={at === 0 ? point.y - 9 : point.y + 17}
                  >
                    {shown(point.value)}
                  </text>
                ))}
              </g>
            );
          })}
          {hovered && <Hovered of={hovered} unit={unit} right={chart.box.right} />}
        </svg>
      )}
    </div>
  );
}

/**
 * What `Drawing` worked out, so that the background is placed by the same scales as the lines.
 */
type Scales = Parameters<typeof drawSeries>[1] & {
  ticks: readonly TimeTick[];
  drawn: readonly { drawn: readonly DrawnPoint[] }[];
};
type GroundProps = Pick<TimeChartProps, 'band' | 'unit'> & {
  chart: Scales;
  lines: readonly ReferenceLine[];
};

/** The axes, what is usual, and the lines to compare with. */
function Ground({ chart, band, lines, unit }: GroundProps) {
  const { box, value, ticks } = chart;
  const y = (number: number) => scaleValue(chart, number);
  // Pixels grow downwards, so the upper value gives the smaller y and the height is lower end
  // minus upper end. An open end takes the end of the axis.
  const bandTop = y(band?.to ?? value[1]);
  const points = chart.drawn.flatMap(({ drawn }) => drawn);
  /** Where a line's name ends: as far right as it covers no value. */
  const endOf = (label: string, at: number) => {
    // Only points within 24 pixels above or below the line can touch its name.
    const near = points.filter(point => Math.abs(point.y - y(at)) < 24);
    // An estimate of 6.2 pixels a character; the text is not measured.
    const width = 6.2 * label.length;
    // Moves the end left in steps of 8 until no near point lies within 16 pixels of the text. With
    // ten characters, a right edge of 586 and one near point at 560, the name ends at 538.
    for (let end = box.right; end > box.left + width; end -= 8)
      if (near.every(point => point.x < end - width - 16 || point.x > end + 16)) return end;
    // No free place was found, so the name stands at the right edge even if it covers a value.
    return box.right;
  };
  return (
    <>
      {band && (
        <rect
          className="tc-band"
          x={box.left}
          width={box.right - box.left}
          y={bandTop}
          height={Math.max(0, y(band.from ?? value[0]) - bandTop)}
        />
      )}
      {valueTicks([value[0], value[1]]).map(tick => (
        <g key={tick}>
          <path className="tc-grid" d={`M${box.left} ${y(tick)}H${box.right}`} />
          <text className="tc-tick" x={box.left - 8} y={y(tick) + 4} textAnchor="end">
            {tick}
          </text>
        </g>
      ))}
      <text className="tc-tick" x={0} y={11}>
        {unit}
      </text>
      {ticks.map(({ time, label, strong }) => {
        const x = scaleTime(chart, time);
        return (
          <g key={time}>
            <path className="tc-grid" data-strong={strong} d={`M${x} ${box.top}V${box.bottom + 4}`} />
            <text className="tc-tick" x={x} y={box.bottom + 17} textAnchor="middle">
              {label}
            </text>
          </g>
        );
      })}
      {lines.map(({ value: at, label, color = 'red.7' }) => (
        <g key={`${at} ${label}`} style={{ color: cssColor(color) }}>
          <path className="tc-reference" d={`M${box.left} ${y(at)}H${box.right}`} />
          {label && (
            <text className="tc-reference-label" x={endOf(label, at)} y={y(at) - 4} textAnchor="end">
              {label}
            </text>
          )}
        </g>
      ))}
    </>
  );
}

function Hovered({ of: point, unit, right }: { of: DrawnPoint; unit: string; right: number }) {
  const text = `${shown(point.value)} ${unit} · ${formatDateTime(point.time, 'short')}`;
  const width = 6.2 * text.length + 16;
  // Centred on the point, then pushed back inside. The right edge is applied last and wins where
  // the text is wider than the plot.
  const x = Math.min(right - width, Math.max(0, point.x - width / 2));
  // Above the point where there is room, else below: a point at 100 has its box from 60 to 84, one
  // at 30 from 44 to 68.
  const y = point.y > 44 ? point.y - 40 : point.y + 14;
  return (
    <g className="tc-hovered">
      <rect x={x} y={y} width={width} height={24} rx={6} />
      <text x={x + 8} y={y + 16}>
        {text}
      </text>
    </g>
  );
}

interface TimeStripProps extends Pick<TimeChartProps, 'band' | 'gap'> {
  points: TimeSeries['points'];
  from: number;
  to: number;
  /**
   * Both ends are required: strips compare by eye only if the rows pass the same range.
   */
  range: readonly [least: number, most: number];
  width: number;
  height?: number;
}

/** The line alone, for rows of a table that share one time axis; the numbers stand in the row itself. */
export function TimeStrip({ points, from, to, range, band, gap, width, height = 24 }: TimeStripProps) {
  // A margin of 4 pixels keeps marks at the ends from being cut; the default height leaves 16 for
  // the values.
  const scales = {
    box: { left: 4, right: width - 4, top: 4, bottom: height - 4 },
    time: [from, to] as const,
    value: range,
    gap,
  };
  const { line, drawn } = drawSeries(points, scales);
  // The band is drawn at least one pixel high, so one whose ends are equal still shows as a thin
  // line.
  const top = scaleValue(scales, band?.to ?? range[1]);
  return (
    <svg className="tc-svg tc-strip" width={width} height={height} aria-hidden="true">
      {band && (
        <rect
          className="tc-band"
          width={width}
          y={top}
          height={Math.max(1, scaleValue(scales, band.from ?? range[0]) - top)}
        />
      )}
      <path className="tc-line" d={line} />
      {drawn.map(point => (
        <Mark key={point.time} of={point} />
      ))}
    </svg>
  );
}
