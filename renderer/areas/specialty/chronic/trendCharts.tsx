/*
 * Draws readings over time for blood pressure, glycaemia, weight and peak flow. Each exported
 * chart takes its latest reading, gives null if there is none, and passes its words, series and
 * targets to TrendChart, which holds the settings they share. The helpers line and valuesLine turn
 * readings into points and keep the source of each beside them, for the point shapes and the
 * legend. Readings must come oldest first, because the last one is announced as the latest.
 */
import { counted } from '#core/display/counts';
import { timeNow } from '#core/kit/dates';
import { TimeChart } from '#ui/charts/TimeChart';
import type { TimePoint, TimeSeries } from '#ui/charts/timeChartRules';
import { bmiBand } from '../shared/bmiBand';
import { SourceLegend } from './figures';
import type { DatedValue, NcdTargets, NcdTrends } from './ncdRecords';
import { shapeOf } from './ncdWords';

/**
 * Each series carries the sources of its readings besides what TimeChart needs, and the legend
 * under the chart is made from them.
 */
interface TrendChartProps {
  title: string;
  hint: string;
  unit: string;
  series: readonly (TimeSeries & { sources: readonly string[] })[];
  /** The region below it is where the patient should be. */
  below?: number;
  /**
   * Lines are separate from the band: below shades a region, while a line marks a value and may go
   * without a label.
   */
  lines?: readonly { value: number; label?: string; color?: string }[];
  foot?: string;
  aria: string;
}

/** Readings over time up to today, with where the patient should be. */
function TrendChart({ title, hint, unit, series, below, lines, foot, aria }: TrendChartProps) {
  // One series with points is enough to draw the chart. An empty list of series also gives null,
  // since every is true of nothing.
  if (series.every(({ points }) => points.length === 0)) return null;
  // The axis runs to the present moment, so an old last reading shows as old. Sources are joined
  // without removing repeats: blood pressure has two series, so three readings hand six sources to
  // the legend.
  return (
    <TimeChart
      title={title}
      detail={hint}
      unit={unit}
      series={series}
      band={below === undefined ? undefined : { to: below, label: 'at target' }}
      lines={lines}
      to={timeNow().getTime()}
      gap={Number.POSITIVE_INFINITY}
      height={214}
      summary={aria}
      foot={
        <>
          {foot && <span>{foot}</span>}
          <SourceLegend sources={series.flatMap(({ sources }) => sources)} />
        </>
      }
    />
  );
}

/**
 * value gets the index and not the reading, because only at and source are known of the readings
 * here. The caller's function must therefore index the very list that it passes as readings.
 */
const line = (
  key: string,
  label: string,
  color: string,
  readings: readonly { at: string; source: string }[],
  value: (at: number) => number,
) => ({
  key,
  label,
  color,
  points: readings.map(
    ({ at, source }, index): TimePoint => ({ at, value: value(index), shape: shapeOf(source) }),
  ),
  sources: readings.map(({ source }) => source),
});
/**
 * For readings with a single number; blood pressure has two and calls line itself, once for each.
 */
const valuesLine = (key: string, label: string, color: string, readings: readonly DatedValue[]) =>
  line(key, label, color, readings, at => readings[at]!.value);

/**
 * The band follows the systolic target alone, and the diastolic line appears only beside a
 * systolic one. Targets of 140 and 90 shade up to 140, label that line "target < 140" and add a
 * second line at 90 without a label.
 */
export function BloodPressureTrendChart({ bp, target }: { bp: NcdTrends['bp']; target: NcdTargets }) {
  const latest = bp.at(-1);
  if (!latest) return null;
  const { systolic, diastolic } = target;
  return (
    <TrendChart
      title="Blood pressure over time"
      hint={counted(bp.length, 'reading')}
      unit="mmHg"
      series={[
        line('systolic', 'Systolic', 'red.7', bp, at => bp[at]!.systolic),
        line('diastolic', 'Diastolic', 'blue.6', bp, at => bp[at]!.diastolic),
      ]}
      below={systolic}
      lines={[
        ...(systolic ? [{ value: systolic, label: `target < ${systolic}` }] : []),
        ...(systolic && diastolic ? [{ value: diastolic, color: 'blue.3' }] : []),
      ]}
      aria={`Blood pressure over time, ${bp.length} readings. Latest ${latest.systolic} over ${latest.diastolic}.`}
    />
  );
}

interface GlycaemiaProps {
  trends: Pick<NcdTrends, 'hba1c' | 'glucose'>;
  target: NcdTargets;
}

/** HbA1c tells of months, so it goes before a single fasting glucose; a random one is never drawn. */
export function GlycaemiaTrendChart({ trends: { hba1c, glucose }, target }: GlycaemiaProps) {
  // Filtered before the choice of chart, because the HbA1c chart also mentions how many fasting
  // readings there are.
  const fasting = glucose.filter(({ type }) => type === 'fasting');
  const latest = hba1c.at(-1);
  // A single HbA1c result is enough to take the place of the glucose chart, however many fasting
  // readings exist.
  if (latest)
    return (
      <TrendChart
        title="HbA1c over time"
        hint={counted(hba1c.length, 'result')}
        unit="%"
        series={[valuesLine('hba1c', 'HbA1c', 'teal.7', hba1c)]}
        below={target.hba1c}
        lines={
          target.hba1c
            ? [{ value: target.hba1c, label: `target < ${target.hba1c} %`, color: 'yellow.7' }]
            : []
        }
        foot={fasting.length > 0 ? `${fasting.length} fasting glucose also recorded` : undefined}
        aria={`HbA1c over time, ${hba1c.length} results. Latest ${latest.value} percent.`}
      />
    );
  // Reached only without any HbA1c. If all glucose readings are random ones, nothing is drawn.
  const last = fasting.at(-1);
  if (!last) return null;
  const most = target.fastingGlucose;
  return (
    <TrendChart
      title="Fasting glucose over time"
      hint={counted(fasting.length, 'reading')}
      unit="mg/dL"
      series={[valuesLine('fasting', 'Fasting glucose', 'violet.6', fasting)]}
      below={most}
      lines={most ? [{ value: most, label: `target ≤ ${most}`, color: 'yellow.7' }] : []}
      aria={`Fasting glucose over time, ${fasting.length} readings. Latest ${last.value} milligrams per decilitre.`}
    />
  );
}

interface WeightTrendProps {
  weight: NcdTrends['weight'];
  dateOfBirth: string;
}

/**
 * There is no target weight, so no band or line is passed; the judgement comes in words from the
 * BMI of the latest reading.
 */
export function WeightTrendChart({ weight, dateOfBirth }: WeightTrendProps) {
  const latest = weight.at(-1);
  if (!latest) return null;
  // The BMI may be missing: the hint is "BMI 27.4" when it is there and falls back to the weight,
  // such as "80 kg", when it isn't.
  const { bmi, value } = latest;
  const band = bmiBand(bmi, dateOfBirth);
  return (
    <TrendChart
      title="Weight over time"
      hint={bmi ? `BMI ${bmi}` : `${value} kg`}
      unit="kg"
      series={[valuesLine('weight', 'Weight', 'gray.7', weight)]}
      foot={band && `BMI ${bmi} — ${band.label}`}
      aria={`Weight over time, ${weight.length} measurements. Latest ${value} kilograms${bmi ? `, BMI ${bmi}` : ''}.`}
    />
  );
}

/**
 * No below is passed on purpose: TrendChart would shade the region under it as "at target", the
 * wrong side for a value that should be high.
 */
export function PeakFlowTrendChart({ peakFlow }: { peakFlow: NcdTrends['peakFlow'] }) {
  const latest = peakFlow.at(-1);
  if (!latest) return null;
  return (
    <TrendChart
      title="Peak flow over time"
      hint={counted(peakFlow.length, 'reading')}
      unit="L/min"
      series={[valuesLine('peakFlow', 'Peak flow', 'orange.7', peakFlow)]}
      foot="higher is better, so there is no target band"
      aria={`Peak flow over time, ${peakFlow.length} readings. Latest ${latest.value} litres per minute.`}
    />
  );
}
