/*
 * Draws a day of hourly heart rates and a year of blood pressures, then the same heart rates again
 * as a strip for a table row. The points are computed once when the module loads, and the limits
 * that judge each rate also give the band behind it.
 */
import { judgeVital, vitalLimits } from '#core/clinical/vitalLimits';
import { TimeChart, TimeStrip } from '#ui/charts/TimeChart';
import { PageCard } from '#ui/page/PageCard';

const HOUR = 3_600_000;
/**
 * Months count from zero, so this is 29 December at 10:00 local time, and the day of readings runs
 * over midnight.
 */
const start = new Date(2026, 11, 29, 10).getTime();
const rates = [
  112,
  110,
  108,
  106,
  104,
  101,
  99,
  98,
  97,
  96,
  95,
  94,
  null,
  92,
  90,
  88,
  85,
  81,
  83,
  87,
  93,
  104,
];
/**
 * The 22 rates and two more make 24 points, one an hour. The null at hour 12 stays in as a point
 * without a tone; hour 17 holds the corrected 81.
 */
const heartRate = [...rates, 119, 134].map((value, hour) => ({
  at: start + hour * HOUR,
  value,
  tone: value === null ? undefined : judgeVital('heartRate', value)?.tone,
  note: hour === 17 ? 'Corrected, was 18' : undefined,
}));
const [, low, high] = vitalLimits('heartRate');

const months = [0, 2, 3, 5, 9, 11].map(month => new Date(2026, month, 12).getTime());
/**
 * Paired with `months` by index, so both lists need the same length.
 */
const pressures = [168, 162, 158, 149, 151, 138];

/** A day on the ward, and a year at the clinic. */
export function TimeCharts() {
  return (
    <div style={{ display: 'grid', gap: 16, padding: 20, maxWidth: 900 }}>
      <TimeChart
        title="Heart rate"
        unit="bpm"
        range={[40, 120]}
        series={[{ key: 'rate', label: 'Heart rate', points: heartRate }]}
        band={{ from: low, to: high, label: 'Usual for adults' }}
      />
      <TimeChart
        title="Blood pressure over time"
        unit="mmHg"
        gap={Infinity}
        series={[
          {
            key: 'systolic',
            label: 'Systolic',
            color: 'red.7',
            points: months.map((at, index) => ({ at, value: pressures[index]! })),
          },
          {
            key: 'diastolic',
            label: 'Diastolic',
            points: months.map((at, index) => ({ at, value: pressures[index]! - 62 })),
          },
        ]}
        band={{ to: 140, label: 'at target' }}
        lines={[{ value: 140, label: 'target < 140' }]}
      />
      <PageCard title="In a row of a table">
        <TimeStrip
          points={heartRate}
          from={start}
          to={start + 24 * HOUR}
          range={[30, 150]}
          band={{ from: low, to: high }}
          width={820}
        />
      </PageCard>
    </div>
  );
}
