/*
 * Draws the beds in use, first as reported and then as expected, below a line for the capacity.
 * The `kind` of a point decides on which side it falls, and `start`, the first expected day,
 * splits the lines. Days without a report are `null` in `actuals` but 0 in `occupied`, so drawing
 * code looks at the point itself before it trusts the number. The sentence below the chart comes
 * from bedAdvice, out of the same figures.
 */
import { asNumber, type Fields } from '#core/kit/answers';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { IndexChart } from '../shared/IndexChart';
import { bandPath, chartDay, hasDots, linePath } from '../shared/indexChartRules';
import { HALF } from './AnomalyDetectionCard';
import { bedAdvice, dateOf } from './chartData';
import type { BedRecord } from './forecastRules';
import { Legend } from './Legend';

const [ACTUAL, EXPECTED, CEILING] = ['#3B82F6', '#10B981', '#EF4444'];
/**
 * Whatever cannot be read as a number counts as 0. Where a gap matters, test `row.occupied ===
 * null` first, or a day without a report looks like an empty ward.
 */
const occupiedOf = (row: Fields) => asNumber(row.occupied) ?? 0;
/**
 * Any other kind, a missing one too, counts as actual.
 */
const isExpected = ({ kind }: Fields) => kind === 'forecast';

const columns = [
  { id: 'date', title: 'Day', value: (row: Fields) => chartDay(row.date, '—') },
  {
    id: 'occupied',
    title: 'Beds occupied',
    // Tests for `null` alone: a row without the field shows 0.
    value: (row: Fields) => (row.occupied === null ? 'no reports' : occupiedOf(row)),
  },
  { id: 'kind', title: 'Kind', value: (row: Fields) => (isExpected(row) ? 'Forecast' : 'Actual') },
];

/** Beds in use against all that there are, and when they will be full. */
export function BedOccupancyForecastCard({ bed }: { bed: BedRecord | undefined }) {
  const points = bed?.points ?? [];
  // 0 stands for a capacity that is not known. Each use of it in the drawing asks for more than 0,
  // which also keeps the share in the tooltip from being divided by zero.
  const ceiling = bed?.capacityCeiling ?? 0;
  const occupied = points.map(occupiedOf);
  // Takes in the ceiling, so that its line stays within the chart even when few beds are in use.
  // The 1 keeps the range from shrinking to nothing when all is zero.
  const top = Math.max(1, ceiling, ...occupied);
  // With nothing but zeros the ceiling line is still drawn, but the warning zone and the filled
  // area are left out.
  const hasOccupancy = occupied.some(value => value > 0);
  // -1 when no day is expected; then all points are actual. For two actual days and two expected
  // ones it is 2: the actual line takes days 0 to 2 and the expected line days 2 and 3, so they
  // join at day 2.
  const start = points.findIndex(isExpected);
  // Both lines meet on the first expected day. A day of which nobody told is a gap.
  const actuals = (start < 0 ? points : points.slice(0, start + 1)).map(row =>
    row.occupied === null ? null : occupiedOf(row),
  );
  // The warning zone reaches from 85% of the ceiling up to it: for 200 beds from 170 to 200.
  // Heights on the screen grow downwards, so y of 170 minus y of 200 is the positive height of the
  // box. The area under the actual line is filled only when no day is missing, since it would
  // otherwise fall to zero in the gap. In the tooltip 150 of 200 beds reads 75%, and more than
  // 100% is possible.
  return (
    <ChartFrame
      title="Bed occupancy forecast"
      detail={
        <Legend
          entries={[
            { label: 'Actual', color: ACTUAL },
            { label: 'Forecast', color: EXPECTED, dashed: true },
            { label: 'Capacity ceiling', color: CEILING, dashed: true },
            ...(ceiling > 0 ? [{ label: 'Warning zone', color: '#EF444422', area: true }] : []),
          ]}
        />
      }
      rows={points.length > 1 ? points : []}
      columns={columns}
      height={150}
      empty="No bed occupancy data"
      foot={
        <p className="fc-model">
          {bedAdvice({
            points: points.length,
            hasOccupancy,
            ceiling,
            daysToCeiling: bed?.daysToCeiling,
            utilizationPercent: bed?.utilizationPercent,
          })}
        </p>
      }
    >
      <IndexChart
        box={HALF}
        count={points.length}
        range={{ from: 0, to: top }}
        dayOf={at => chartDay(points[at]?.date, `D${at + 1}`)}
        reported={actuals}
        mark={(at, { x, y }) =>
          points[at]!.occupied === null ? null : (
            <circle
              cx={x(at)}
              cy={y(occupied[at]!)}
              r={3.5}
              fill={isExpected(points[at]!) ? EXPECTED : ACTUAL}
            />
          )
        }
        tip={at => (
          <>
            <b>
              {chartDay(dateOf(points[at]), `Pt ${at + 1}`)} {isExpected(points[at]!) && '(forecast)'}
            </b>
            <div>{points[at]!.occupied === null ? 'no reports' : `Beds occupied: ${occupied[at]}`}</div>
            {ceiling > 0 && points[at]!.occupied !== null && (
              <div>
                Ceiling: {ceiling} ({Math.round((occupied[at]! / ceiling) * 100)}% used)
              </div>
            )}
          </>
        )}
      >
        {scale => (
          <>
            {ceiling > 0 && hasOccupancy && (
              <rect
                x={HALF.left}
                y={scale.y(ceiling)}
                width={HALF.right - HALF.left}
                height={scale.y(ceiling * 0.85) - scale.y(ceiling)}
                fill={CEILING}
                opacity={0.06}
              />
            )}
            {ceiling > 0 && (
              <path
                d={`M${HALF.left} ${scale.y(ceiling)}H${HALF.right}`}
                stroke={CEILING}
                strokeWidth={1.5}
                strokeDasharray="4 4"
              />
            )}
            {actuals.length > 1 && hasOccupancy && !actuals.includes(null) && (
              <path
                fill={ACTUAL}
                opacity={0.1}
                d={bandPath(
                  actuals.map(value => value ?? 0),
                  actuals.map(() => 0),
                  scale,
                )}
              />
            )}
            <path fill="none" stroke={ACTUAL} strokeWidth={2} d={linePath(actuals, scale)} />
            {start >= 0 && (
              <path
                fill="none"
                stroke={EXPECTED}
                strokeWidth={2}
                strokeDasharray="3 3"
                d={linePath(occupied.slice(start), scale, start)}
              />
            )}
            {hasDots(points.length) &&
              points.map((point, at) =>
                point.occupied === null ? null : (
                  <circle
                    // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
                    key={at}
                    cx={scale.x(at)}
                    cy={scale.y(occupied[at]!)}
                    r={2}
                    fill={isExpected(point) ? EXPECTED : ACTUAL}
                  />
                ),
              )}
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}
