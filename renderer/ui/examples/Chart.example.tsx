/*
 * Draws one set of monthly figures twice, as bars and as the rows of a table given to the frame.
 * Both read the same array, so the numbers can't drift apart.
 */
import { BarChart } from '@mantine/charts';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { seriesColor } from '#ui/charts/chartColors';

/**
 * The summary sentence below is written by hand from the 118 and 133 here; change these figures
 * and it must change too.
 */
const months = [
  { month: 'Jan', inpatients: 42, outpatients: 118 },
  { month: 'Feb', inpatients: 38, outpatients: 126 },
  { month: 'Mar', inpatients: 51, outpatients: 140 },
  { month: 'Apr', inpatients: 47, outpatients: 133 },
];

/**
 * Taken from the array itself, so a new field is known to the columns at once.
 */
type Month = (typeof months)[number];

export function ChartExample() {
  return (
    <div style={{ padding: 20, maxWidth: 720 }}>
      <ChartFrame
        title="Admissions"
        detail="New visits by month"
        summary="Outpatient visits rose from 118 in January to 133 in April."
        rows={months}
        columns={[
          { id: 'month', title: 'Month', value: (row: Month) => row.month },
          { id: 'ipd', title: 'Inpatients', value: (row: Month) => row.inpatients },
          { id: 'opd', title: 'Outpatients', value: (row: Month) => row.outpatients },
        ]}
      >
        <BarChart
          h={260}
          data={months}
          dataKey="month"
          withLegend
          series={[
            { name: 'inpatients', label: 'Inpatients', color: seriesColor(0) },
            { name: 'outpatients', label: 'Outpatients', color: seriesColor(1) },
          ]}
        />
      </ChartFrame>
    </div>
  );
}
