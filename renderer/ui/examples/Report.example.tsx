import { BarChart } from '@mantine/charts';
import { ApiError } from '#core/http/ApiError';
import { seriesColor } from '#ui/charts/chartColors';
import { Report } from '#ui/report/Report';
import { ReportChart, ReportFigures, ReportTable } from '#ui/report/ReportParts';
import { usePeriod } from '#ui/report/usePeriod';

const waits = [
  { hour: '06:00', minutes: 18 },
  { hour: '12:00', minutes: 47 },
  { hour: '18:00', minutes: 39 },
];
const waitColumns = [
  { id: 'hour', title: 'Hour', value: (row: (typeof waits)[number]) => row.hour },
  { id: 'minutes', title: 'Minutes', value: (row: (typeof waits)[number]) => row.minutes },
];
const wards = [
  { _id: 'w1', name: 'Medical Ward', occupied: 38, beds: 40 },
  { _id: 'w2', name: 'Maternity Ward', occupied: 24, beds: 32 },
];
const wardColumns = [
  { id: 'name', title: 'Ward', value: (row: (typeof wards)[number]) => row.name },
  { id: 'occupied', title: 'Occupied', value: (row: (typeof wards)[number]) => row.occupied },
  { id: 'beds', title: 'Beds', value: (row: (typeof wards)[number]) => row.beds },
];

/** Each part asks its service for the days that stand on top, and fails by itself. */
export function ReportExample() {
  const period = usePeriod('example report', 'month');
  return (
    <div style={{ padding: 20 }}>
      <Report title="The month" period={period} exportAs="the-month">
        <ReportFigures
          title="Figures"
          load={async () => ({ admissions: 148, waitMinutes: 47 as number | undefined })}
          figures={[
            { label: 'Admissions', value: data => data.admissions },
            { label: 'Emergency wait', value: data => data.waitMinutes, shown: value => `${value} min` },
          ]}
        />
        <ReportChart
          title="Waits by hour"
          load={async () => waits}
          columns={waitColumns}
          summary={rows => `The longest wait was ${Math.max(...rows.map(row => row.minutes))} minutes.`}
          height={200}
        >
          {rows => (
            <BarChart
              h={200}
              data={[...rows]}
              dataKey="hour"
              series={[{ name: 'minutes', label: 'Minutes', color: seriesColor(0) }]}
            />
          )}
        </ReportChart>
        <ReportChart
          title="Theatre use"
          load={async () => {
            throw new ApiError('The theatre list does not answer.');
          }}
          columns={waitColumns}
        >
          {() => null}
        </ReportChart>
        <ReportTable title="Wards" time="now" load={async () => wards} columns={wardColumns} />
      </Report>
    </div>
  );
}
