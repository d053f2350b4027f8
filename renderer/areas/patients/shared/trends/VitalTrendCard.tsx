import { ActionIcon, Select, Text, Tooltip } from '@mantine/core';
import { useElementSize } from '@mantine/hooks';
import { IconPlus } from '@tabler/icons-react';
import { memo, type PointerEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { ageDaysOf, limitsNote, readingDay } from '#core/clinical/vitalLimits';
import { counted } from '#core/display/counts';
import { useDisplayPreferences } from '#core/display/useDisplayPreferences';
import { asText } from '#core/kit/answers';
import { formatDateTime, toIsoDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { momentColumn } from '#ui/table/columns';
import {
  buildVitalChart,
  CHART_HEIGHT,
  type ChartOwner,
  howMeasured,
  pointDay,
  pointNote,
  pointText,
  type VitalCard,
  type VitalChartGeometry,
  type VitalChartPoint,
  type VitalPeriod,
  type VitalReadingPoint,
} from './vitalChart';
import { VITAL_STATUS_COLOURS } from './vitalStatus';
import './trends.css';

interface VitalTrendCardProps {
  card: VitalCard;
  /** Within the period, oldest first; see `pointsOf`. */
  points: readonly VitalReadingPoint[];
  period: VitalPeriod;
  onPeriod: (period: VitalPeriod) => void;
  /** In words; the points are of this day only, and no period can be chosen. */
  day?: string;
  /** The patient: without an age, adult limits hold. */
  owner?: ChartOwner;
  /** Left out where nothing may be recorded. */
  onAdd?: () => void;
}

const PERIODS = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
  { value: 'yearly', label: 'Yearly' },
];

interface PeriodSelectProps {
  value: VitalPeriod;
  onChange: (period: VitalPeriod) => void;
}

/** Stays as it is while another vital is chosen: it costs more to draw than the trend. */
const PeriodSelect = memo(function PeriodSelect({ value, onChange }: PeriodSelectProps) {
  return (
    <Select
      aria-label="Period"
      size="xs"
      w={104}
      data={PERIODS}
      value={value}
      allowDeselect={false}
      onChange={chosen => onChange(chosen as VitalPeriod)}
    />
  );
});

const colour = (name: string, shade = 6) => `var(--mantine-color-${name}-${shade})`;

/** How one vital of a patient went, against its normal band. */
export function VitalTrendCard(props: VitalTrendCardProps) {
  const { card, points, period, onPeriod, day, owner, onAdd } = props;
  const { ref, width } = useElementSize();
  // The record may be made anew with every drawing; only the age and a pregnancy matter.
  const [born, age] = [asText(owner?.dateOfBirth || owner?.dob), asText(owner?.age)];
  const pregnancy = Boolean(owner?.pregnancy);
  const person = useMemo(() => ({ dateOfBirth: born, age, pregnancy }), [born, age, pregnancy]);
  const units = useDisplayPreferences();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the scale is written in the chosen units
  const chart = useMemo(
    () => buildVitalChart(card.id, points, Math.floor(width), person),
    [card.id, points, width, person, units],
  );
  // What counts is how the patient is now.
  const newestFirst = useMemo(() => [...points].reverse(), [points]);
  const ageDays = ageDaysOf(person, points.at(-1)?.time);
  const last = chart?.coords.at(-1);
  const shown = last ? `${pointText(card.id, last)} ${card.unit}` : '--';
  return (
    <ChartFrame
      title={card.label}
      height={CHART_HEIGHT}
      rows={newestFirst}
      empty={day ? 'No vitals recorded on this date' : 'No vitals data for this period'}
      summary={`${card.label}, ${counted(points.length, 'reading')}, the last one ${shown} (${last?.status ?? 'N/A'}).`}
      columns={[
        momentColumn('time', 'Time', (point: (typeof newestFirst)[number]) => point.time),
        { id: 'value', title: card.unit, value: point => pointText(card.id, point) },
        { id: 'note', title: 'Note', value: pointNote },
        { id: 'by', title: 'Measured by', value: point => point.by },
      ]}
      detail={
        <>
          <Text span fw={600} fz="lg" c="gray.9">
            {shown}
          </Text>{' '}
          {last && <Tag color={VITAL_STATUS_COLOURS[last.status]}>{last.status}</Tag>}
          {last && (
            <Text span size="sm" c="dimmed">
              {' '}
              {[howMeasured(last), readingDay(last.time) && formatDateTime(last.time, 'short')]
                .filter(Boolean)
                .join(', ')}
            </Text>
          )}
          {last && ageDays === undefined && (
            <Text span size="sm" c="warning.8">
              {' '}
              {limitsNote()}
            </Text>
          )}
        </>
      }
      tools={
        <div className="vt-tools">
          {onAdd && (
            <Tooltip label="Record vitals">
              <ActionIcon aria-label={`${card.label}: record vitals`} onClick={onAdd}>
                <IconPlus size={18} />
              </ActionIcon>
            </Tooltip>
          )}
          {day ? <Tag>Filtered by: {day}</Tag> : <PeriodSelect value={period} onChange={onPeriod} />}
        </div>
      }
    >
      <div className="vt-scroll" ref={ref}>
        {chart && (
          <>
            <Scale ticks={chart.ticks} />
            <Chart key={`${card.id} ${day ?? period}`} card={card} chart={chart} />
          </>
        )}
      </div>
    </ChartFrame>
  );
}

/** The numbers of the scale, which stay in sight while the line scrolls by. */
const Scale = ({ ticks }: Pick<VitalChartGeometry, 'ticks'>) => (
  <svg className="vt-chart vt-scale" width={36} height={CHART_HEIGHT} aria-hidden="true">
    {ticks.map(({ y, label }) => (
      <text key={y} x={34} y={y + 4} textAnchor="end">
        {label}
      </text>
    ))}
  </svg>
);

interface ChartProps {
  card: VitalCard;
  chart: VitalChartGeometry;
}

function Chart({ card, chart }: ChartProps) {
  const [hovered, setHovered] = useState<number>();
  const drawing = useRef<SVGSVGElement>(null);
  // What counts is how the patient is now: the newest readings stand at the right end.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new reading makes the drawing wider
  useLayoutEffect(() => {
    const box = drawing.current?.parentElement;
    if (box) box.scrollLeft = box.scrollWidth;
  }, [chart.width]);
  const find = (event: PointerEvent<SVGSVGElement>) => {
    const box = event.currentTarget.getBoundingClientRect();
    const [x, y] = [event.clientX - box.left, event.clientY - box.top];
    // Points stand at equal distances, so the nearest needs no search.
    const step = (chart.plotR - chart.plotL) / Math.max(1, chart.coords.length - 1);
    const at = chart.single ? 0 : Math.round((x - chart.plotL) / step);
    const point = chart.coords[at];
    setHovered(point && Math.hypot(point.x - x, point.y - y) <= 12 ? at : undefined);
  };
  return (
    <svg
      ref={drawing}
      className="vt-chart"
      width={chart.width}
      height={CHART_HEIGHT}
      aria-hidden="true"
      onPointerMove={find}
      onPointerLeave={() => setHovered(undefined)}
    >
      <Drawing card={card} chart={chart} />
      {hovered !== undefined && <Hovered card={card} chart={chart} at={hovered} />}
    </svg>
  );
}

const radiusOf = (count: number) => (count > 40 ? 2.2 : count > 20 ? 2.8 : 3.6);

/** A day is named once; its other readings stand there with their hour. */
const isSameDay = (a: VitalChartPoint, b: VitalChartPoint) =>
  toIsoDay(new Date(a.time)) === toIsoDay(new Date(b.time));

const isNormal = ({ status }: VitalChartPoint) => status === 'Normal' || status === 'N/A';
/** Other colours tell of values that are out of range. */
const LINE = 'blue';
const tintOf = (point: VitalChartPoint) =>
  colour(isNormal(point) ? LINE : VITAL_STATUS_COLOURS[point.status]);

/** Each point as a line without length and with round ends: hundreds of them are one element. */
const dots = (points: readonly VitalChartPoint[]) =>
  points.map(({ x, y }) => `M${x.toFixed(1)} ${y.toFixed(1)}h0`).join('');

const byStatus = (points: readonly VitalChartPoint[]): VitalChartPoint[][] =>
  [undefined, 'Low', 'High', 'Critical']
    .map(status => points.filter(point => (status ? point.status === status : isNormal(point))))
    .filter(group => group.length > 0);

/** All that a moving pointer leaves as it is. */
const Drawing = memo(function Drawing({ card, chart }: ChartProps) {
  const { coords, plotL, plotR, plotT, plotB, band } = chart;
  const radius = radiusOf(coords.length);
  const every = Math.max(1, Math.ceil(coords.length / Math.max(6, Math.floor(chart.width / 110))));
  const fill = `vt-fill-${card.id}`;
  /** The latest value would cover the band's name. */
  const isLastHigh = band && coords.at(-1)!.y < band.y + band.height / 2;
  return (
    <>
      <defs>
        <linearGradient id={fill} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor={colour(LINE)} stopOpacity={0.28} />
          <stop offset="1" stopColor={colour(LINE)} stopOpacity={0} />
        </linearGradient>
      </defs>
      {band && (
        <g className="vt-band">
          <rect x={plotL} y={band.y} width={plotR - plotL} height={band.height} />
          <path d={`M${plotL} ${band.y}H${plotR}M${plotL} ${band.y + band.height}H${plotR}`} />
          <text x={plotR - 4} y={isLastHigh ? band.y + band.height - 5 : band.y + 12} textAnchor="end">
            Normal
          </text>
        </g>
      )}
      {chart.ticks.map(({ y }) => (
        <path key={y} className="vt-tick" d={`M${plotL} ${y}H${plotR}`} />
      ))}
      {chart.areaPath && <path d={chart.areaPath} fill={`url(#${fill})`} />}
      {chart.single ? (
        <path
          d={`M${plotL} ${coords[0]!.y}H${plotR}`}
          stroke={colour(LINE)}
          strokeWidth={2}
          strokeDasharray="5 5"
        />
      ) : (
        <path d={chart.linePath} fill="none" stroke={colour(LINE)} strokeWidth={2.5} />
      )}
      {byStatus(coords).map(points => (
        <g key={points[0]!.status} stroke={tintOf(points[0]!)} strokeLinecap="round">
          {!isNormal(points[0]!) && (
            <path d={dots(points)} strokeOpacity={0.16} strokeWidth={2 * radius + 6} />
          )}
          <path d={dots(points)} strokeWidth={2 * radius} />
        </g>
      ))}
      <path
        d={dots(coords.slice(-1))}
        stroke={tintOf(coords.at(-1)!)}
        strokeLinecap="round"
        strokeWidth={2 * radius + 2.4}
      />
      {coords.map((point, at) => {
        const isLast = at === coords.length - 1;
        // The last day is always named; one just before it would run into it.
        if (!isLast && (at % every !== 0 || coords.length - 1 - at < every / 2)) return null;
        return (
          <text
            key={`${point.time} ${point.value}`}
            className="vt-day"
            x={at === 0 ? plotL : point.x}
            y={plotB + 18}
            textAnchor={at === 0 ? 'start' : isLast ? 'end' : 'middle'}
          >
            {pointDay(point, at > 0 && isSameDay(point, coords[at - 1]!))}
          </text>
        );
      })}
      <path d={`M${plotL} ${plotT}V${plotB}`} className="vt-axis" />
    </>
  );
});

function Hovered({ card, chart, at }: ChartProps & { at: number }) {
  const point = chart.coords[at]!;
  const lines = [
    `${pointText(card.id, point)} ${card.unit}`,
    [formatDateTime(point.time, 'short'), point.status, howMeasured(point)].filter(Boolean).join(' · '),
  ];
  const width = 5.6 * Math.max(...lines.map(line => line.length)) + 20;
  const x = Math.min(chart.plotR - width, Math.max(chart.plotL, point.x - width / 2));
  const y = point.y - 52 < chart.plotT ? point.y + 12 : point.y - 52;
  const tint = tintOf(point);
  return (
    <g className="vt-hovered">
      <path d={`M${point.x} ${chart.plotT}V${chart.plotB}`} />
      <circle
        cx={point.x}
        cy={point.y}
        r={radiusOf(chart.coords.length) + 2}
        fill={tint}
        stroke={tint}
        strokeOpacity={0.28}
        strokeWidth={6}
      />
      <rect x={x} y={y} width={width} height={40} rx={6} />
      <text x={x + 10} y={y + 16}>
        {lines[0]}
      </text>
      <text x={x + 10} y={y + 32}>
        {lines[1]}
      </text>
    </g>
  );
}
