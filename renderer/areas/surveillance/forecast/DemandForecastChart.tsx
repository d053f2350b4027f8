/*
 * Draws the visits that were counted and those expected, with a band between the lower and upper
 * bound, and offers the choice of district. demandChart turns the raw forecasts into points,
 * actual values and the top of the scale. All series share the place in `points` as their x, so a
 * part that begins later must be given its first place. The district is held by the parent: the
 * select reports a new code and waits to get it back as a prop.
 */
import { Group, Select } from '@mantine/core';
import { useId } from 'react';
import { type Fields, inside } from '#core/kit/answers';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { areaOptions } from '../map/areaOptions';
import { IndexChart } from '../shared/IndexChart';
import { bandPath, type ChartBox, chartDay, hasDots, linePath } from '../shared/indexChartRules';
import { type DemandPoint, demandChart, modelLines } from './chartData';
import { Legend } from './Legend';
import './forecast.css';

/**
 * Wider than the box of the other cards, with 44 units left of the plot and 24 below it.
 */
const BOX: ChartBox = { width: 1000, height: 200, left: 44, right: 988, top: 12, bottom: 176 };
const [ACTUAL, EXPECTED] = ['#3B82F6', '#10B981'];

/**
 * The `&&` lets an absent forecast through as undefined, where Math.round would make NaN of it; a
 * forecast of 0 stays 0.
 */
const columns = [
  { id: 'date', title: 'Day', value: (row: Row) => row.day },
  { id: 'actual', title: 'Actual', value: (row: Row) => row.actual },
  { id: 'projected', title: 'Forecast', value: ({ projected }: Row) => projected && Math.round(projected) },
  { id: 'lower', title: 'Lower', value: (row: Row) => Math.round(row.lower) },
  { id: 'upper', title: 'Upper', value: (row: Row) => Math.round(row.upper) },
];

/**
 * A table row may hold words in place of the number of visits, so `actual` is taken out of the
 * point's type and declared anew.
 */
interface Row extends Omit<DemandPoint, 'actual'> {
  day: string;
  actual: number | string | null;
}

/**
 * The four parts of the answer come in as unknown and are opened here, so a caller may hand over
 * whatever the server sent, undefined included.
 */
interface DemandForecastChartProps {
  /** What is counted, and where: an outbreak of something else is no concern of this forecast. */
  subject: string;
  forecasts: unknown;
  model: unknown;
  baseline: unknown;
  outbreakRisk: unknown;
  districts: readonly Fields[];
  /**
   * Empty for all districts.
   */
  districtCode: string;
  onDistrictChange: (code: string) => void;
  /** Whoever sees one district alone stays there. */
  locked?: boolean;
}

/** How many patients came, and how many are expected. */
export function DemandForecastChart(props: DemandForecastChartProps) {
  const { forecasts, districts, districtCode, onDistrictChange, locked } = props;
  // `inside` gives each of the three something whose fields can be read, which is why fields are
  // tested below and the objects are not.
  const [model, baseline, risk] = [props.model, props.baseline, props.outbreakRisk].map(inside);
  // The gradient is found by its id across the whole page, so two charts with a fixed one would
  // share the first gradient.
  const band = useId();
  const { points, top, actuals, hasActuals } = demandChart(forecasts);
  // A missing level becomes NaN, which like 0 falls back to 95%. A level of 0.8 reads 80%.
  const level = Number(model!.confidenceLevel);
  const confidence = level ? `${Math.round(100 * level)}%` : '95%';
  // Up to the last actual day a missing number reads "no reports"; after it the cell is empty,
  // because nothing could have been reported yet.
  const rows = points.map(
    (point, at): Row => ({
      ...point,
      day: chartDay(point.date, `D${at + 1}`),
      actual: hasActuals && at < actuals.length ? (actuals[at] ?? 'no reports') : null,
    }),
  );
  // The first place after the actual days. The guide stands half a step before it: with 14 actual
  // days, `from` is 14 and the guide is at 13.5, between the last day counted and the next.
  const from = actuals.length;
  // The band starts at the first day with a forecast, which need not be `from`. Where no day has
  // one, findIndex gives -1, and slice(-1) would take the last point; the 0 prevents that.
  const expectedFrom = Math.max(
    0,
    points.findIndex(({ projected }) => projected !== undefined),
  );
  // Without actual visits the forecast is the only line, so it is drawn solid and the guide is
  // left out. The forecast line is mapped over all points, with undefined where there is none, and
  // so needs no first place; the band is cut and is given `expectedFrom`. A single point is handed
  // on as no rows.
  return (
    <ChartFrame
      title={`Patient Demand forecast – ${String(model!.horizonDays ?? 30)} day outlook`}
      detail={
        <Group justify="space-between" component="span">
          <span>
            {props.subject} · AI projection with {confidence} confidence band
          </span>
          <Legend
            entries={[
              ...(hasActuals ? [{ label: 'Actual Visits', color: ACTUAL }] : []),
              { label: 'AI Forecast', color: EXPECTED, dashed: hasActuals },
            ]}
          />
        </Group>
      }
      height={226}
      rows={rows.length > 1 ? rows : []}
      columns={columns}
      empty="No forecast data available"
      foot={
        <p className="fc-model">
          {modelLines(model!, baseline!).map(line => (
            <span key={line}>{line}</span>
          ))}
          {Boolean(risk!.level) && (
            <span>
              Outbreak risk by this indicator: <b>{String(risk!.level)}</b> (signal:{' '}
              {String(risk!.signal ?? '')}, score {String(risk!.score ?? '')}).
            </span>
          )}
        </p>
      }
      tools={
        <Select
          size="xs"
          w={150}
          aria-label="District of the forecast"
          allowDeselect={false}
          disabled={locked}
          data={[{ value: '', label: 'All Districts' }, ...areaOptions(districts, 'district')]}
          value={districtCode}
          onChange={code => onDistrictChange(code ?? '')}
        />
      }
    >
      <IndexChart
        box={BOX}
        count={points.length}
        range={{ from: 0, to: top }}
        dayOf={at => chartDay(points[at]?.date, `D${at + 1}`)}
        reported={hasActuals ? actuals : []}
        tie="earlier"
        mark={(at, { x, y }) => {
          // Compared with undefined, so that a forecast of 0 still gets its mark.
          const { projected } = points[at]!;
          return projected === undefined ? null : (
            <circle cx={x(at)} cy={y(projected)} r={5} fill={EXPECTED} />
          );
        }}
        tip={at => {
          // Zero is treated in two ways: an actual value or an upper bound of 0 leaves its line
          // out, while a forecast of 0 is told. "no reports" goes by `actuals`, where a gap is
          // `null`.
          const { date, actual, projected, lower, upper } = points[at]!;
          return (
            <>
              <b>{chartDay(date, `Day ${at + 1}`)}</b>
              {hasActuals && actuals[at] === null && <div>no reports</div>}
              {actual > 0 && <div>Actual: {Math.round(actual)}</div>}
              {projected !== undefined && <div>Forecast: {Math.round(projected)}</div>}
              {upper > 0 && (
                <div>
                  95% CI: {Math.round(lower)} – {Math.round(upper)}
                </div>
              )}
            </>
          );
        }}
      >
        {scale => (
          <>
            <linearGradient id={band} x1="0" x2="0" y1="0" y2="1">
              <stop offset="0" stopColor={EXPECTED} stopOpacity={0.22} />
              <stop offset="1" stopColor={EXPECTED} stopOpacity={0} />
            </linearGradient>
            {hasActuals && from < points.length && (
              <>
                <path className="ic-guide" d={`M${scale.x(from - 0.5)} ${BOX.top}V${BOX.bottom}`} />
                <text x={scale.x(from - 0.5) + 6} y={BOX.top + 10}>
                  Forecast from here
                </text>
              </>
            )}
            <path
              fill={`url(#${band})`}
              d={bandPath(
                points.slice(expectedFrom).map(({ upper }) => upper),
                points.slice(expectedFrom).map(({ lower }) => lower),
                scale,
                expectedFrom,
              )}
            />
            {hasActuals && (
              <path fill="none" stroke={ACTUAL} strokeWidth={2.5} d={linePath(actuals, scale)} />
            )}
            <path
              fill="none"
              stroke={EXPECTED}
              strokeWidth={2.5}
              strokeDasharray={hasActuals ? '6 3' : undefined}
              d={linePath(
                points.map(({ projected }) => projected),
                scale,
              )}
            />
            {hasDots(points.length) &&
              points.map(({ projected }, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
                <g key={at}>
                  {hasActuals && typeof actuals[at] === 'number' && (
                    <circle cx={scale.x(at)} cy={scale.y(actuals[at])} r={3} fill={ACTUAL} />
                  )}
                  {projected !== undefined && (
                    <circle cx={scale.x(at)} cy={scale.y(projected)} r={3} fill={EXPECTED} />
                  )}
                </g>
              ))}
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}
