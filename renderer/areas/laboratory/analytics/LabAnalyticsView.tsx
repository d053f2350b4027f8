import { Button } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { formatMoney } from '#core/display/money';
import { daysOfPeriod } from '#core/kit/periods';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { Toast } from '#ui/feedback/Toast';
import { saveFile } from '#ui/files/saveFile';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { type LabAnalytics, labAnalyticsService, type VolumeBucket } from '../services/labAnalyticsService';
import { minutesText } from '../shared/requests/turnaround';
import { ANALYTICS_PERIODS, computeAnalyticsPeriod, trendOf } from './analyticsRules';
import { KpiTrendChip } from './KpiTrendChip';
import { VolumeChart } from './VolumeChart';

type Figure = [
  label: string,
  name: keyof LabAnalytics,
  shown?: (value: number) => string,
  /** Fewer or less of it is the good news. */
  invertColor?: boolean,
];

const grouped = (value: number) => value.toLocaleString('en');

const FIGURES: Figure[] = [
  ['Tests ordered', 'totalTests'],
  ['Tests completed', 'completedTests'],
  ['Revenue', 'revenue', value => formatMoney(value, { decimals: 0 })],
  ['Average turnaround', 'averageTurnaround', minutesText, true],
  ['Critical results', 'criticalResults', undefined, true],
  ['Rejected samples', 'rejectedSamples', undefined, true],
];
const columns = [
  { id: 'date', title: 'From', value: (row: VolumeBucket) => row.date },
  { id: 'total', title: 'Tests', value: (row: VolumeBucket) => row.totalTests },
  { id: 'routine', title: 'Routine', value: (row: VolumeBucket) => row.byPriority.routine },
  { id: 'urgent', title: 'Urgent', value: (row: VolumeBucket) => row.byPriority.urgent },
  { id: 'stat', title: 'STAT', value: (row: VolumeBucket) => row.byPriority.stat },
  { id: 'revenue', title: 'Revenue', value: (row: VolumeBucket) => formatMoney(row.revenue) },
];

/** How much the laboratory did in a period, beside the period before it. */
export function LabAnalyticsView() {
  const [period, setPeriod] = useKept('laboratory analytics period', 'This Month');
  // A page that stays open over midnight goes on to the new day.
  useToday();
  const custom = daysOfPeriod(period, ANALYTICS_PERIODS);
  const { startDate, endDate, prevStartDate, prevEndDate, label, volumePeriod } = computeAnalyticsPeriod(
    period,
    custom?.start,
    custom?.end,
  );
  const choice = [startDate, endDate];
  const now = useLoaded({
    choice,
    load: signal => labAnalyticsService.getSummary({ startDate, endDate }, signal),
  });
  const before = useLoaded({
    choice: [prevStartDate, prevEndDate],
    load: signal =>
      labAnalyticsService.getSummary({ startDate: prevStartDate, endDate: prevEndDate }, signal),
  });
  const volume = useLoaded({
    choice: [...choice, volumePeriod],
    load: signal => labAnalyticsService.getVolume({ startDate, endDate, period: volumePeriod }, signal),
  });
  const save = useAction(
    async () => {
      const content = await labAnalyticsService.exportAnalytics('test-requests', { startDate, endDate });
      if (!content) return Toast.info('There is nothing to export for these days.');
      await saveFile({
        name: `lab-analytics-${startDate}-to-${endDate}.csv`,
        content,
        type: 'text/csv;charset=utf-8',
      });
    },
    { done: false, failed: 'The figures could not be exported.' },
  );

  const tiles = FIGURES.map(([title, name, shown = grouped, invertColor]) => {
    const value = now.data?.[name];
    return {
      label: title,
      value: value === undefined ? (now.data || now.error ? null : undefined) : shown(value),
      detail: <KpiTrendChip trend={trendOf(value, before.data?.[name])} invertColor={invertColor} />,
    };
  });
  return (
    <>
      <PageHeader title="Analytics" detail={label}>
        <PeriodPicker
          value={period}
          onChange={setPeriod}
          presets={ANALYTICS_PERIODS}
          months={false}
          row
          label="Period"
        />
        <Button
          variant="default"
          leftSection={<IconDownload size={16} />}
          loading={save.busy}
          onClick={() => save.run()}
        >
          Export CSV
        </Button>
      </PageHeader>
      <ActionError of={save} />
      <StatTiles tiles={tiles} />
      <Loaded from={volume} failed="The test volume could not be loaded.">
        {buckets => (
          <ChartFrame
            title="Test volume"
            detail={`Tests ordered a ${volumePeriod === 'weekly' ? 'week' : 'day'}, ${label}`}
            rows={buckets}
            columns={columns}
            height={300}
            summary={`${buckets.reduce((sum, { totalTests }) => sum + totalTests, 0)} tests in ${label}. The table has the figures.`}
          >
            <VolumeChart buckets={buckets} />
          </ChartFrame>
        )}
      </Loaded>
    </>
  );
}
