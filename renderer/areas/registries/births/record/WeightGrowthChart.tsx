/*
 * Turns a growth series, whose ticks and right edge are given as ages, into the clock times that
 * TimeChart draws, with the birth as the left edge.
 */
import { useMemo } from 'react';
import { type DateValue, dateOnly, parseDay } from '#core/kit/dates';
import { TimeChart } from '#ui/charts/TimeChart';
import { formatAgeSpan, type GrowthSeries } from '../../services/childMeasurements';

const DAY_MS = 86_400_000;
/**
 * A month is a twelfth of 365.25 days, so 12 months and 1 year fall on the same spot.
 */
const DAYS = { days: 1, weeks: 7, months: 30.4375, years: 365.25 };

/** A child's weights along its age, in days first and in years at last. */
export function WeightGrowthChart({ series, born }: { series: GrowthSeries; born: DateValue }) {
  const { unit, xMax, xTicks, yMax, points, axisLabel } = series;
  // Ages count from the day of birth, not from its hour.
  const birth = parseDay(dateOnly(born))?.getTime() ?? 0;
  const shown = useMemo(() => {
    // Age 2 in weeks lies 2 * 7 * 86_400_000 = 1,209,600,000 ms after the birth. The ticks and the
    // right edge share this, so they can't drift apart.
    const at = (age: number) => birth + age * DAYS[unit] * DAY_MS;
    return {
      to: at(xMax),
      ticks: xTicks.map(age => ({ time: at(age), label: `${age}${unit[0]}` })),
      series: [
        {
          key: 'weight',
          label: 'Weight',
          color: 'blue.6',
          points: points.map(({ date, weight, ageDays, loggedBy }) => ({
            // One dated on the day before is the birth itself.
            at: Math.max(date.getTime(), birth),
            value: weight,
            note: [`${formatAgeSpan(ageDays)} old`, loggedBy && `by ${loggedBy}`].filter(Boolean).join(', '),
          })),
        },
      ],
    };
  }, [birth, unit, xMax, xTicks, points]);
  return (
    <TimeChart
      title="Weight (kg)"
      detail={axisLabel}
      unit="kg"
      series={shown.series}
      range={[0, yMax]}
      from={birth}
      to={shown.to}
      ticks={shown.ticks}
      gap={Number.POSITIVE_INFINITY}
      height={260}
      empty="No weights logged yet"
    />
  );
}
