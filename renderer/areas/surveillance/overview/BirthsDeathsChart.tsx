import { Group, Text } from '@mantine/core';
import { IconCalendar } from '@tabler/icons-react';
import { type PointerEvent, useState } from 'react';
import { parseMoment } from '#core/kit/dates';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { buildSmoothPath, type Point, runsOf } from './chartPaths';
import type { BirthsDeathsSeries, TrendPoint } from './overviewRules';

const SERIES = [
  { key: 'births', label: 'Births', color: '#10B981' },
  { key: 'deaths', label: 'Deaths', color: '#EF4444' },
] as const;

const COLUMNS = [
  { id: 'date', title: 'Day', value: (point: TrendPoint) => point.date },
  ...SERIES.map(({ key, label }) => ({
    id: key,
    title: label,
    value: (point: TrendPoint) => point[key] ?? 'no reports',
  })),
];

const BOTTOM = 320;

const areaUnder = (run: readonly Point[]) =>
  run.length > 1 ? `${buildSmoothPath(run)} L${run.at(-1)!.x},${BOTTOM} L${run[0]!.x},${BOTTOM} Z` : '';

/** Where nobody reported, in the box of the chart. */
function silentSpans(rawData: readonly TrendPoint[]): { from: number; to: number }[] {
  const last = Math.max(rawData.length - 1, 1);
  const spans: { from: number; to: number }[] = [];
  rawData.forEach(({ births, deaths }, at) => {
    if (births !== null || deaths !== null) return;
    const [from, to] = [((at - 0.5) / last) * 1000, ((at + 0.5) / last) * 1000];
    const before = spans.at(-1);
    if (before && before.to >= from - 1) before.to = to;
    else spans.push({ from, to });
  });
  return spans;
}

const longDay = (date: string) =>
  parseMoment(date)?.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: '2-digit' });

interface Hover {
  point: Point;
  index: number;
  left: number;
  top: number;
}

export function BirthsDeathsChart(props: Partial<BirthsDeathsSeries>) {
  const {
    birthsPoints = '',
    deathsPoints = '',
    labels = [],
    trend = '—',
    dateLabel = '—',
    rawData = [],
  } = props;
  const [hover, setHover] = useState<Hover>();
  const runs = { births: runsOf(birthsPoints), deaths: runsOf(deathsPoints) };
  const births = runs.births.flat();
  const isGood = trend.startsWith('+') || (!trend.startsWith('-') && trend !== '—');

  const follow = (event: PointerEvent<SVGSVGElement>) => {
    if (births.length < 2) return;
    const box = event.currentTarget.getBoundingClientRect();
    const x = ((event.clientX - box.left) / box.width) * 1000;
    const point = births.reduce((best, each) => (Math.abs(each.x - x) < Math.abs(best.x - x) ? each : best));
    const index = Math.round((point.x / 1000) * Math.max(rawData.length - 1, 1));
    setHover({
      point,
      index,
      left: event.clientX + 16,
      top: box.top + (point.y / BOTTOM) * box.height - 10,
    });
  };
  const hovered = hover && rawData[hover.index];
  const day = hovered?.date && (longDay(hovered.date) ?? labels[hover?.index ?? 0]);

  return (
    <ChartFrame
      title="Births & Deaths"
      rows={rawData}
      columns={COLUMNS}
      height={282}
      summary={`Births and deaths, ${dateLabel}. Births changed by ${trend}.`}
      tools={
        <Group gap="sm" wrap="nowrap" fz="sm">
          <Text size="sm" fw={600} c={isGood ? 'green.8' : 'red.7'} title="Births, first to last day">
            {trend}
          </Text>
          {SERIES.map(({ key, label, color }) => (
            <span key={key} className="so-legend">
              <i style={{ background: color }} /> {label}
            </span>
          ))}
          <span className="so-legend">
            <IconCalendar size={14} aria-hidden /> {dateLabel}
          </span>
        </Group>
      }
    >
      <div className="so-trend">
        <svg
          viewBox={`0 0 1000 ${BOTTOM}`}
          preserveAspectRatio="none"
          aria-hidden="true"
          onPointerMove={follow}
          onPointerLeave={() => setHover(undefined)}
        >
          <defs>
            {SERIES.map(({ key, color }) => (
              <linearGradient key={key} id={`so-${key}`} x1="0" y1="0" x2="0" y2="1">
                <stop offset="0" stopColor={color} stopOpacity={0.3} />
                <stop offset="1" stopColor={color} stopOpacity={0.02} />
              </linearGradient>
            ))}
          </defs>
          {[80, 160, 240].map(y => (
            <path key={y} d={`M0 ${y}H1000`} stroke="#E2E8F0" vectorEffect="non-scaling-stroke" />
          ))}
          {silentSpans(rawData).map(({ from, to }) => (
            <rect key={from} className="so-silent" x={from} width={to - from} y={0} height={BOTTOM} />
          ))}
          {SERIES.flatMap(({ key }) =>
            runs[key].map(run => (
              <path key={`${key} ${run[0]!.x}`} d={areaUnder(run)} fill={`url(#so-${key})`} />
            )),
          )}
          {SERIES.flatMap(({ key, color }) =>
            runs[key].map(run => (
              <path
                key={`${key} ${run[0]!.x}`}
                d={buildSmoothPath(run)}
                fill="none"
                stroke={color}
                strokeWidth={2.5}
                strokeLinejoin="round"
                vectorEffect="non-scaling-stroke"
              />
            )),
          )}
          {hover && (
            <path
              d={`M${hover.point.x} 0V${BOTTOM}`}
              stroke="#94A3B8"
              strokeDasharray="4 3"
              vectorEffect="non-scaling-stroke"
            />
          )}
          {births.length > 0 && (
            <path
              d={`M${births.at(-1)!.x} ${births.at(-1)!.y}V${BOTTOM}`}
              stroke="#10B981"
              strokeDasharray="4 4"
              vectorEffect="non-scaling-stroke"
            />
          )}
        </svg>
        {/* Outside of the stretched drawing, in which circles would be ovals. */}
        {SERIES.flatMap(({ key, color }) =>
          runs[key]
            .flat()
            .map(({ x, y }) => (
              <i
                key={`${key} ${x}`}
                data-near={hover?.point.x === x || undefined}
                style={{ left: `${x / 10}%`, top: `${(y / BOTTOM) * 100}%`, background: color }}
              />
            )),
        )}
        {silentSpans(rawData).map(({ from, to }) => (
          <small key={from} style={{ left: `${(from + to) / 20}%` }}>
            no reports
          </small>
        ))}
      </div>
      <div className="so-days" aria-hidden="true">
        {labels.map((label, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: days stand in their order
          <span key={at}>{label}</span>
        ))}
      </div>
      {hover && hovered && (
        <div className="so-tip" style={{ left: hover.left, top: hover.top }}>
          {day && <b>{day}</b>}
          {SERIES.map(
            ({ key, label }) =>
              hovered[key] !== null && (
                <span key={key}>
                  {label}: <b>{hovered[key]}</b>
                </span>
              ),
          )}
        </div>
      )}
    </ChartFrame>
  );
}
