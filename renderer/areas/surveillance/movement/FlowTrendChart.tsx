import { useId } from 'react';
import { parseMoment } from '#core/kit/dates';
import { countText } from '../shared/counts';
import { IndexChart } from '../shared/IndexChart';
import { type ChartBox, type ChartScale, chartDay, linePath } from '../shared/indexChartRules';
import { datedPoints, FLOW_LABELS, FLOW_SERIES, type FlowPoint, type FlowSeries } from './movementRules';

interface FlowTrendChartProps {
  points: readonly FlowPoint[];
  visibleSeries: readonly FlowSeries[];
}

const BOX: ChartBox = { width: 700, height: 174, left: 40, right: 688, top: 12, bottom: 152 };

const dayText = (date: string) =>
  parseMoment(date)?.toLocaleDateString('en-WS', { day: '2-digit', month: 'short' }) ?? '—';

/** The areas under a line, one for each stretch of days with reports. */
function areaPath(values: readonly (number | null)[], { x, y }: ChartScale): string {
  let path = '';
  let first: number | undefined;
  const close = (last: number) => {
    if (first !== undefined)
      path += `L${x(last).toFixed(1)},${BOX.bottom}L${x(first).toFixed(1)},${BOX.bottom}Z`;
    first = undefined;
  };
  values.forEach((value, at) => {
    if (value === null) {
      close(at - 1);
      return;
    }
    path += `${first === undefined ? 'M' : 'L'}${x(at).toFixed(1)},${y(value).toFixed(1)}`;
    first ??= at;
  });
  close(values.length - 1);
  return path;
}

/** How many came, were admitted and went home, day by day. */
export function FlowTrendChart({ points, visibleSeries }: FlowTrendChartProps) {
  const name = useId();
  if (points.length === 0) return <p className="smv-none">No trend data available.</p>;
  const drawn = visibleSeries.filter(series => FLOW_SERIES[series]);
  const most = Math.max(1, ...drawn.flatMap(series => points.map(point => point[series] ?? 0)));
  const last = points.length - 1;
  return (
    <IndexChart
      box={BOX}
      count={points.length}
      range={{ from: 0, to: most }}
      parts={4}
      dayOf={at => chartDay(points[at]?.date)}
      labelled={datedPoints(points.length)}
      reported={points.map(({ presenting }) => presenting)}
      endsOn={points[last]?.date}
      tip={at => {
        const point = points[at]!;
        return (
          <>
            <b>{dayText(point.date)}</b>
            {(Object.keys(FLOW_SERIES) as FlowSeries[])
              .filter(series => visibleSeries.includes(series))
              .map(series => (
                <div key={series}>
                  {FLOW_LABELS[series]}: {countText(point[series])}
                </div>
              ))}
          </>
        );
      }}
      mark={(at, scale) =>
        drawn.map(series => {
          const value = points[at]?.[series];
          if (value === null || value === undefined) return null;
          const place = { cx: scale.x(at), cy: scale.y(value) };
          return (
            <g key={series}>
              <circle {...place} r={6} fill={FLOW_SERIES[series]} opacity={0.2} />
              <circle {...place} r={3.5} fill="#fff" stroke={FLOW_SERIES[series]} strokeWidth={2} />
            </g>
          );
        })
      }
    >
      {(scale, hovered) =>
        drawn.map(series => {
          const color = FLOW_SERIES[series];
          const values = points.map(point => point[series]);
          const end = values[last];
          return (
            <g key={series}>
              <linearGradient id={`${name}${series}`} x1="0" x2="0" y1="0" y2="1">
                <stop offset="0" stopColor={color} stopOpacity={0.18} />
                <stop offset="1" stopColor={color} stopOpacity={0.01} />
              </linearGradient>
              <path d={areaPath(values, scale)} fill={`url(#${name}${series})`} />
              <path
                d={linePath(values, scale)}
                fill="none"
                stroke={color}
                strokeWidth={2}
                strokeLinejoin="round"
                strokeLinecap="round"
              />
              {hovered === undefined && typeof end === 'number' && (
                <circle cx={scale.x(last)} cy={scale.y(end)} r={3} fill={color} />
              )}
            </g>
          );
        })
      }
    </IndexChart>
  );
}
