import { LineChart } from '@mantine/charts';
import { asNumber } from '#core/kit/answers';
import { ChartFrame } from '#ui/charts/ChartFrame';

/** One measurement of a child: its age, and whatever was measured. */
export interface GrowthPoint {
  ageMonths: number;
  [measure: string]: unknown;
}

interface GrowthTrendByAgeProps {
  title: string;
  unit: string;
  points: readonly GrowthPoint[];
  /** The measure that is shown: "muac". */
  field: string;
  /** Limits, each in its colour. */
  refs?: readonly { y: number; colour: string }[];
}

interface Measured {
  age: number;
  value: number;
}

/** How one measure of a child has grown with its age. */
export function GrowthTrendByAge({ title, unit, points, field, refs = [] }: GrowthTrendByAgeProps) {
  const rows = points
    .flatMap((point): Measured[] => {
      const value = asNumber(point[field]);
      return value === undefined ? [] : [{ age: point.ageMonths, value }];
    })
    .sort((a, b) => a.age - b.age);
  const latest = rows.at(-1);
  return (
    <ChartFrame
      title={`${title} (${unit}) by age in months`}
      rows={rows}
      columns={[
        { id: 'age', title: 'Age (months)', value: (row: Measured) => row.age },
        { id: 'value', title: `${title} (${unit})`, value: (row: Measured) => row.value },
      ]}
      summary={latest && `${title} at ${latest.age} months: ${latest.value} ${unit}.`}
      height={150}
      empty="No measurements yet."
    >
      <LineChart
        h={150}
        data={rows as unknown as Record<string, unknown>[]}
        dataKey="age"
        series={[{ name: 'value', label: title, color: '#2563eb' }]}
        curveType="monotone"
        unit={` ${unit}`}
        xAxisProps={{ type: 'number', domain: ['dataMin', 'dataMax'], allowDecimals: false }}
        yAxisProps={{ domain: ['auto', 'auto'] }}
        referenceLines={refs.map(({ y, colour }) => ({ y, color: colour, strokeDasharray: '4 4' }))}
        lineProps={{ isAnimationActive: false }}
        tooltipProps={{ labelFormatter: age => `${String(age)} months` }}
      />
    </ChartFrame>
  );
}
