import { BarChart, LineChart } from '@mantine/charts';
import { Button } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { formatMoney, getCurrencySymbol } from '#core/display/money';
import { asNumber, asText } from '#core/kit/answers';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { seriesColor } from '#ui/charts/chartColors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { saveCsv } from '#ui/files/saveFile';
import type { Column } from '#ui/table/tableRules';
import { pharmacyService } from '../services/pharmacyService';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';
import { pointLabel, reportRange } from './reportRange';

interface Point {
  name: string;
  prescribed: number;
  revenue: number;
}

const columns: Column<Point>[] = [
  { id: 'date', title: 'Date', value: point => point.name },
  { id: 'prescribed', title: 'Prescribed', value: point => point.prescribed },
  { id: 'revenue', title: 'Revenue', value: point => point.revenue },
];

/** Prescriptions and revenue, day by day. */
export function RevenueChart({ period }: { period: PharmacyPeriod }) {
  const chart = useLoaded({
    choice: [period],
    load: async signal => {
      const rows = await pharmacyService.getRevenueChartData({ ...reportRange(period), period }, signal);
      return rows.map(
        (row): Point => ({
          name: asText(row.name),
          prescribed: asNumber(row.prescribed) ?? 0,
          revenue: asNumber(row.revenue) ?? 0,
        }),
      );
    },
  });
  const label = PHARMACY_PERIODS.find(({ value }) => value === period)!.label.toLowerCase();
  const save = useAction(() => saveCsv(`pharmacy-reports-${label}.csv`, chart.data ?? [], columns), {
    done: false,
    failed: 'The figures could not be exported.',
  });
  const sum = (points: readonly Point[], name: 'prescribed' | 'revenue') =>
    points.reduce((total, point) => total + point[name], 0);
  return (
    <>
      <ActionError of={save} />
      <Loaded from={chart} failed="The chart could not be loaded.">
        {points => (
          <div className="rp-cards">
            <ChartFrame
              title="Prescriptions"
              detail="Handed out"
              summary={`${counted(sum(points, 'prescribed'), 'prescription')} in this period.`}
              rows={points}
              columns={[columns[0]!, columns[1]!]}
            >
              <BarChart
                h={260}
                data={points}
                dataKey="name"
                xAxisProps={{ tickFormatter: pointLabel }}
                series={[{ name: 'prescribed', label: 'Prescriptions', color: seriesColor(0) }]}
              />
            </ChartFrame>
            <ChartFrame
              title="Revenue"
              detail={`In ${getCurrencySymbol()}`}
              summary={`${formatMoney(sum(points, 'revenue'))} billed in this period.`}
              rows={points}
              columns={[columns[0]!, columns[2]!]}
              tools={
                <Button
                  size="xs"
                  variant="default"
                  leftSection={<IconDownload size={14} />}
                  loading={save.busy}
                  onClick={() => save.run()}
                >
                  Export
                </Button>
              }
            >
              <LineChart
                h={260}
                curveType="linear"
                data={points}
                dataKey="name"
                xAxisProps={{ tickFormatter: pointLabel }}
                valueFormatter={value => formatMoney(value)}
                yAxisProps={{ width: 84 }}
                series={[{ name: 'revenue', label: 'Revenue', color: seriesColor(2) }]}
              />
            </ChartFrame>
          </div>
        )}
      </Loaded>
    </>
  );
}
