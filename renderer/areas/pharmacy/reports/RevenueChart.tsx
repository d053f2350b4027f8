import { BarChart, LineChart } from '@mantine/charts';
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { asNumber, asText } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import type { DayRange } from '#core/kit/periods';
import { seriesColor } from '#ui/charts/chartColors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { ReportChart } from '#ui/report/ReportParts';
import type { Column } from '#ui/table/tableRules';
import { pharmacyService } from '../services/pharmacyService';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';
import { type ChartPoint, chartCsv, pointLabel, reportRange } from './reportRange';

const date: Column<ChartPoint> = { id: 'date', title: 'Date', value: point => point.name };
const PRESCRIBED: Column<ChartPoint>[] = [
  date,
  { id: 'prescribed', title: 'Prescribed', value: point => point.prescribed },
];
const REVENUE: Column<ChartPoint>[] = [
  date,
  { id: 'revenue', title: 'Revenue', value: point => point.revenue },
];

const sum = (points: readonly ChartPoint[], name: 'prescribed' | 'revenue') =>
  points.reduce((total, point) => total + point[name], 0);

async function loadPoints(period: PharmacyPeriod, signal?: AbortSignal): Promise<ChartPoint[]> {
  const rows = await pharmacyService.getRevenueChartData({ ...reportRange(period), period }, signal);
  return rows.map(row => ({
    name: asText(row.name),
    prescribed: asNumber(row.prescribed) ?? 0,
    revenue: asNumber(row.revenue) ?? 0,
  }));
}

export function ExportChart({ period }: { period: PharmacyPeriod }) {
  const save = useAction(
    async () => {
      const word = PHARMACY_PERIODS.find(({ value }) => value === period)?.label.toLowerCase();
      return saveFile({
        name: `pharmacy-reports-${word}.csv`,
        content: chartCsv(await loadPoints(period)),
        type: 'text/csv;charset=utf-8;',
      });
    },
    { done: false, failed: 'The figures could not be exported.' },
  );
  return (
    <>
      <SaveFileButton of={save} />
      <ActionError of={save} mb={0} />
    </>
  );
}

/** Prescriptions and revenue, day by day. */
export function RevenueChart({ period }: { period: PharmacyPeriod }) {
  const { startDate, endDate } = reportRange(period);
  const days = `${formatDay(startDate)} to ${formatDay(endDate)}`;
  const load = (_days: DayRange | undefined, signal: AbortSignal) => loadPoints(period, signal);
  return (
    <>
      <ReportChart
        title="Prescriptions"
        detail={days}
        load={load}
        columns={PRESCRIBED}
        summary={points => `${counted(sum(points, 'prescribed'), 'prescription')} in this period.`}
      >
        {points => (
          <BarChart
            h={260}
            data={[...points]}
            dataKey="name"
            xAxisProps={{ tickFormatter: pointLabel }}
            series={[{ name: 'prescribed', label: 'Prescriptions', color: seriesColor(0) }]}
          />
        )}
      </ReportChart>
      <ReportChart
        title="Revenue"
        detail={days}
        load={load}
        columns={REVENUE}
        summary={points => `${formatMoney(sum(points, 'revenue'))} billed in this period.`}
      >
        {points => (
          <LineChart
            h={260}
            curveType="linear"
            data={[...points]}
            dataKey="name"
            xAxisProps={{ tickFormatter: pointLabel }}
            valueFormatter={value => formatMoney(value)}
            yAxisProps={{ width: 84 }}
            series={[{ name: 'revenue', label: 'Revenue', color: seriesColor(0) }]}
          />
        )}
      </ReportChart>
    </>
  );
}
