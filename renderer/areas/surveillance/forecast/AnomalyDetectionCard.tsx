/*
 * Draws the daily counts as a line with the unusual days marked on it, and names the first of them
 * in chips below. anomalyChart works out the range, the anomalies and the strongest one from the
 * points; the `index` it gives is the place in `data`, which the scale turns into a position. The
 * same points go to ChartFrame as table rows. The box HALF also serves the bed and NCD cards.
 */
import { Tag } from '#ui/badges/Tag';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { IndexChart } from '../shared/IndexChart';
import { type ChartBox, chartDay, hasDots, linePath } from '../shared/indexChartRules';
import { anomalyChart, anomalyColors, isStrong } from './chartData';
import type { AnomalyPoint } from './forecastRules';

/** The charts that share a row stand in one box. */
export const HALF: ChartBox = { width: 600, height: 160, left: 40, right: 590, top: 10, bottom: 138 };
const [COUNT, ANOMALY] = ['#3B82F6', '#EF4444'];
/**
 * One list for every render without data, where a literal would be a new one each time.
 */
const NONE: readonly AnomalyPoint[] = [];

/**
 * A count of 0 stays 0, and a missing one is said in words. Number() drops the zeros that toFixed
 * leaves: 2.50 becomes 2.5.
 */
const columns = [
  { id: 'date', title: 'Day', value: ({ date }: AnomalyPoint) => chartDay(date, '—') },
  { id: 'count', title: 'Count', value: ({ count }: AnomalyPoint) => count ?? 'no reports' },
  { id: 'z', title: 'Z-score', value: ({ z }: AnomalyPoint) => Number(z.toFixed(2)) },
  { id: 'flag', title: 'Anomaly', value: (point: AnomalyPoint) => (isAnomaly(point) ? 'yes' : '') },
];
/**
 * Either the flag of the point or its strength is enough. `columns` above may name this constant
 * before it is set, because its functions run no sooner than the table is drawn.
 */
const isAnomaly = (point: AnomalyPoint) => point.isFlagged || isStrong(point);

/**
 * The lower bound is applied last and wins if the two should cross.
 */
const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value));

/** The days on which much more or much less came in than usual. */
export function AnomalyDetectionCard({ data = NONE }: { data?: readonly AnomalyPoint[] }) {
  const { from, to, anomalies, strongest } = anomalyChart(data);
  // Tells two silences apart: days that were looked at and found usual, and no days at all.
  const badge =
    anomalies.length > 0 ? `${anomalies.length} anomalies` : data.length > 0 ? 'No anomalies' : 'No data';
  // Without anomalies this is `false`, which React draws as nothing.
  const chips = anomalies.length > 0 && (
    <p className="fc-chips">
      {anomalies.slice(0, 5).map(({ point, index }, at) => {
        // The text takes 55% of the anomaly's colour and the rest black, to stand out from its
        // background. The chip shows the size of z without its sign, so a drop of -3.2 reads 3.2.
        const { color, background } = anomalyColors(point);
        return (
          <span key={index} style={{ color: `color-mix(in srgb, ${color} 55%, #000)`, background }}>
            {chartDay(point.date, `Signal ${at + 1}`)} z={Math.abs(point.z).toFixed(1)}
          </span>
        );
      })}
    </p>
  );
  // A single day makes no line, so it is handed on as no rows, like an empty list. A day without a
  // count gets no dot, but an anomaly on such a day is still marked, at the height of zero.
  return (
    <ChartFrame
      title="Anomaly Detection"
      tools={<Tag color={anomalies.length > 0 ? 'critical' : 'gray'}>{badge}</Tag>}
      rows={data.length > 1 ? data : NONE}
      columns={columns}
      height={150}
      empty="No anomaly signals in window"
      foot={chips}
    >
      <IndexChart
        box={HALF}
        count={data.length}
        range={{ from, to }}
        dayOf={at => chartDay(data[at]?.date, `D${at + 1}`)}
        reported={data.map(({ count }) => count)}
        tip={at => {
          const { date, count, z, isFlagged } = data[at]!;
          return (
            <>
              <b>{chartDay(date, `Pt ${at + 1}`)}</b>
              <div>{count === null ? 'no reports' : `Count: ${count}`}</div>
              <div style={{ color: Math.abs(z) >= 2 ? '#FCA5A5' : '#CBD5E1' }}>Z-score: {z.toFixed(2)}</div>
              {isFlagged && <div>⚠ Anomaly</div>}
            </>
          );
        }}
      >
        {(scale, hovered) => (
          <>
            <path
              fill="none"
              stroke={COUNT}
              strokeWidth={2}
              d={linePath(
                data.map(({ count }) => count),
                scale,
              )}
            />
            {hasDots(data.length) &&
              data.map(({ count }, at) =>
                count === null ? null : (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
                  <circle key={at} cx={scale.x(at)} cy={scale.y(count)} r={2} fill={COUNT} />
                ),
              )}
            {/* Under the marks: at the top of the chart it would hide its own. */}
            {strongest && (
              <Callout
                x={scale.x(strongest.index)}
                y={scale.y(strongest.point.count ?? 0)}
                day={strongest.point.date?.slice(5, 10) || 'signal'}
                z={strongest.point.z}
              />
            )}
            {anomalies.map(({ point, index }) => (
              <circle
                key={index}
                cx={scale.x(index)}
                cy={scale.y(point.count ?? 0)}
                r={hovered === index ? 6 : 4}
                fill={ANOMALY}
              />
            ))}
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}

/**
 * The label by the strongest mark, kept inside HALF: 68 wide, its left edge stays between 40 and
 * 520, so it ends at 588 at most, before the right edge of 590. The text has the same bounds moved
 * by 4. A mark at y 100 has its box at 74 and its text at 88; one at y 12 has them at 10 and 22,
 * so there the box lies over the mark's place.
 */
const Callout = ({ x, y, day, z }: { x: number; y: number; day: string; z: number }) => (
  <g>
    <rect
      x={clamp(x - 30, 40, 520)}
      y={Math.max(10, y - 26)}
      width={68}
      height={20}
      rx={4}
      fill="#fff"
      stroke="#E2E8F0"
    />
    <text x={clamp(x - 26, 44, 524)} y={Math.max(22, y - 12)}>
      {day} <tspan fill={ANOMALY}>z={z.toFixed(1)}</tspan>
    </text>
  </g>
);
