/*
 * Draws the actual consultations, the usual level and the expected values with their band, from
 * two answers that ncdChart brings together. `actuals` and `baseline` are drawn from the first
 * place on, while `expected` is a list of its own that begins at `from`. The table and the tooltip
 * read the rows themselves through ncdActual and ncdForecast, and the sentence below comes ready
 * from ncdChart.
 */
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { IndexChart } from '../shared/IndexChart';
import { bandPath, chartDay, hasDots, linePath } from '../shared/indexChartRules';
import { HALF } from './AnomalyDetectionCard';
import { dateOf, ncdActual, ncdChart, ncdForecast } from './chartData';
import { Legend } from './Legend';

const [ACTUAL, EXPECTED] = ['#3B82F6', '#10B981'];

/**
 * An expected day has no actual value to miss, so its cell stays empty. "no reports" is kept for
 * past days whose value is `null`.
 */
const actualText = (row: Fields) => {
  if (row.kind === 'forecast') return null;
  return row.actual === null ? 'no reports' : ncdActual(row);
};

const columns = [
  { id: 'date', title: 'Day', value: (row: Fields) => chartDay(row.date, '—') },
  { id: 'actual', title: 'Actual', value: actualText },
  { id: 'forecast', title: 'Forecast', value: (row: Fields) => ncdForecast(row) },
];

/**
 * Both are taken as unknown and opened with `inside`, so either may be missing.
 */
interface NcdTrendForecastCardProps {
  ncdForecast: unknown;
  predictive: unknown;
}

/** Consultations for chronic diseases, beside what is usual and what is expected. */
export function NcdTrendForecastCard(props: NcdTrendForecastCardProps) {
  // The props are not taken apart in the signature: a variable `ncdForecast` would hide the
  // imported function of that name, which the tooltip calls.
  const [ncd, predictive] = [inside(props.ncdForecast), inside(props.predictive)];
  // What is left over in `told` is the wording: the sentence, and whether a signal was reported.
  const { points, top, actuals, from, expected, baseline, ...told } = ncdChart(ncd, predictive);
  // The horizon of the NCD forecast goes first, then that of the trend, then 30 days.
  const days = asText(firstOf(ncd.horizonDays, predictive.horizonDays, 30));
  // An expected value stands at `from` plus its own place: with `from` at 10, the third one is at
  // 12. Band, line and dots must use the same shift, or they drift apart. The band needs two
  // expected days, as one has no width. The dots test for a number, so a gap among the actual days
  // gets none.
  return (
    <ChartFrame
      title={`NCD trend forecast — ${days} days`}
      detail={
        <Legend
          entries={[
            { label: 'Actual', color: ACTUAL },
            { label: 'Baseline', color: EXPECTED, dashed: true },
            { label: 'Forecast CI', color: '#10B98166', area: true },
          ]}
        />
      }
      rows={points.length > 1 ? points : []}
      columns={columns}
      height={150}
      empty="No NCD forecast data"
      foot={
        <p className="fc-model">
          {told.sentence}
          {!told.isSignalTold && ' (Signal not reported)'}
        </p>
      }
    >
      <IndexChart
        box={HALF}
        count={points.length}
        range={{ from: 0, to: top }}
        dayOf={at => chartDay(points[at]?.date, `D${at + 1}`)}
        reported={actuals}
        tip={at => {
          // `at` counts the points, so the row is there; `expected` has other places and must not
          // be read with it.
          const row = points[at]!;
          // Undefined on a day without a forecast. A forecast of 0 is told, whereas an actual
          // value of 0 gets no line.
          const coming = ncdForecast(row);
          return (
            <>
              <b>{chartDay(dateOf(row), `Pt ${at + 1}`)}</b>
              {actuals[at] === null && <div>no reports</div>}
              {ncdActual(row) > 0 && <div>Actual: {ncdActual(row)}</div>}
              {coming !== undefined && <div>Forecast: {Math.round(coming)}</div>}
            </>
          );
        }}
      >
        {scale => (
          <>
            {expected.length > 1 && (
              <path
                fill={EXPECTED}
                opacity={0.125}
                d={bandPath(
                  expected.map(({ upper }) => upper),
                  expected.map(({ lower }) => lower),
                  scale,
                  from,
                )}
              />
            )}
            <path
              fill="none"
              stroke={EXPECTED}
              strokeWidth={1.5}
              strokeDasharray="3 3"
              d={linePath(baseline, scale)}
            />
            <path fill="none" stroke={ACTUAL} strokeWidth={2} d={linePath(actuals, scale)} />
            <path
              fill="none"
              stroke={EXPECTED}
              strokeWidth={2}
              strokeDasharray="4 3"
              d={linePath(
                expected.map(({ value }) => value),
                scale,
                from,
              )}
            />
            {hasDots(points.length) && (
              <>
                {actuals.map((value, at) =>
                  typeof value === 'number' ? (
                    // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
                    <circle key={at} cx={scale.x(at)} cy={scale.y(value)} r={2} fill={ACTUAL} />
                  ) : null,
                )}
                {expected.map(({ value }, at) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
                  <circle key={at} cx={scale.x(from + at)} cy={scale.y(value)} r={2} fill={EXPECTED} />
                ))}
              </>
            )}
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}
