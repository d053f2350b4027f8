import { type PointerEvent, type ReactNode, useState } from 'react';
import { isoDateFromToday } from '../services/surveillanceDays';
import {
  type ChartBox,
  type ChartScale,
  type ChartValue,
  chartScale,
  gapsOf,
  labelledPoints,
  nearestPoint,
  ticksOf,
  tickText,
  type ValueRange,
} from './indexChartRules';
import './index-chart.css';

interface IndexChartProps {
  box: ChartBox;
  /** How many points stand side by side. */
  count: number;
  range: ValueRange;
  /** What stands under a point. */
  dayOf: (index: number) => string;
  /** Under which points; by default the first, the middle and the last. */
  labelled?: readonly number[];
  dashedGrid?: boolean;
  /** Into how many parts the lines behind the chart part it. */
  parts?: number;
  /** The values of which a missing one means that nobody reported: that is written into the gap. */
  reported?: readonly ChartValue[];
  /** The day of the last point: while that day runs, its lines fall, and that is no decline. */
  endsOn?: string;
  tie?: 'earlier' | 'later';
  /** What the tooltip says of a point. */
  tip: (index: number) => ReactNode;
  /** What marks the point under the pointer, besides the line through it. */
  mark?: (index: number, scale: ChartScale) => ReactNode;
  /** Lines, areas and dots. */
  children: (scale: ChartScale, hovered: number | undefined) => ReactNode;
}

interface Hover {
  index: number;
  x: number;
  y: number;
}

/** A chart over the days of a series: scale, dates, a guide under the pointer. Put it into a `ChartFrame`. */
export function IndexChart(props: IndexChartProps) {
  const {
    box,
    count,
    range,
    dayOf,
    labelled = labelledPoints(count),
    dashedGrid,
    reported = [],
    tie,
  } = props;
  const [hover, setHover] = useState<Hover>();
  const scale = chartScale(box, count, range);
  const follow = (event: PointerEvent<SVGSVGElement>) => {
    const matrix = event.currentTarget.getScreenCTM();
    if (!matrix) return;
    const { x } = new DOMPoint(event.clientX, event.clientY).matrixTransform(matrix.inverse());
    setHover({ index: nearestPoint(x, box, count, tie), x: event.clientX, y: event.clientY });
  };
  return (
    <>
      <svg
        className="ic-chart"
        viewBox={`0 0 ${box.width} ${box.height}`}
        aria-hidden="true"
        onPointerMove={follow}
        onPointerLeave={() => setHover(undefined)}
      >
        {ticksOf(range, props.parts).map(tick => (
          <g key={tick}>
            <path
              className="ic-grid"
              d={`M${box.left} ${scale.y(tick)}H${box.right}`}
              strokeDasharray={dashedGrid ? '3 3' : undefined}
            />
            <text x={box.left - 6} y={scale.y(tick) + 4} textAnchor="end">
              {tickText(tick)}
            </text>
          </g>
        ))}
        {[...new Set(labelled)].map(index => (
          <text
            key={index}
            x={scale.x(index)}
            y={box.bottom + 16}
            textAnchor={index === count - 1 && count > 1 ? 'end' : 'middle'}
          >
            {dayOf(index)}
          </text>
        ))}
        {props.children(scale, hover?.index)}
        {gapsOf(reported).map(([first, last]) => (
          <text
            key={first}
            className="ic-gap"
            x={scale.x((first + last) / 2)}
            y={box.bottom - 6}
            textAnchor="middle"
          >
            no reports
          </text>
        ))}
        {props.endsOn?.slice(0, 10) === isoDateFromToday() && reported.at(-1) !== null && (
          <text x={scale.x(count - 1)} y={box.top - 4} textAnchor="end">
            so far
          </text>
        )}
        {hover && (
          <>
            <path className="ic-guide" d={`M${scale.x(hover.index)} ${box.top}V${box.bottom}`} />
            {props.mark?.(hover.index, scale)}
          </>
        )}
      </svg>
      {hover && (
        <div
          className="ic-tip"
          style={{
            top: hover.y - 13,
            // At the right edge of the window it would be cut off.
            ...(hover.x > window.innerWidth - 220
              ? { right: window.innerWidth - hover.x + 14 }
              : { left: hover.x + 14 }),
          }}
        >
          {props.tip(hover.index)}
        </div>
      )}
    </>
  );
}
