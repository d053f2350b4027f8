/*
 * Draws the analytics page of the laboratory: key figures with their trends, a chart of test
 * volume, and a CSV export. The chosen period goes through `computeAnalyticsPeriod`, and the
 * resulting days feed all three, so they cover the same span. The figures are asked for twice, for
 * the period and for the days before it, and travel on as one `Compared`, from which each figure
 * reads its value and its trend.
 */
import { lengthText } from '#core/display/lengths';
import { formatMoney } from '#core/display/money';
import { formatDay } from '#core/kit/dates';
import type { DayRange } from '#core/kit/periods';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { Report } from '#ui/report/Report';
import { type Figure, ReportChart, ReportFigures } from '#ui/report/ReportParts';
import { usePeriod } from '#ui/report/usePeriod';
import { type LabAnalytics, labAnalyticsService, type VolumeBucket } from '../services/labAnalyticsService';
import { ANALYTICS_PERIODS, comparedDays, computeAnalyticsPeriod, trendOf } from './analyticsRules';
import { KpiTrendChip } from './KpiTrendChip';
import { VolumeChart } from './VolumeChart';
import './analytics.css';

/**
 * The result of one load of the figures, kept together so that value, trend and note come from the
 * same answer.
 */
interface Compared {
  now: LabAnalytics;
  /** Nothing where the days before could not be had: the figures stand without a trend then. */
  before?: LabAnalytics;
  /** The days before. */
  former: DayRange;
}

/**
 * Builds one figure from a field name. The same name is read from both summaries, so a trend can't
 * compare two different fields.
 */
const figure = (
  label: string,
  name: keyof LabAnalytics,
  /** Fewer or less of it is the good news. */
  invertColor = false,
  shown?: (value: number) => string,
): Figure<Compared> => ({
  label,
  value: ({ now }) => now[name],
  shown,
  // Without `before`, or with a former value of zero, `trendOf` gives nothing and the chip draws
  // nothing. A value of 90 after 100 reads as down 10.0%.
  detail: ({ now, before }) => (
    <KpiTrendChip trend={trendOf(now[name], before?.[name])} invertColor={invertColor} />
  ),
});
/**
 * The third argument marks figures whose fall is good news; revenue passes `false` only to reach
 * the formatter behind it.
 */
const FIGURES = [
  figure('Tests ordered', 'totalTests'),
  figure('Tests completed', 'completedTests'),
  figure('Revenue', 'revenue', false, value => formatMoney(value, { decimals: 0 })),
  figure('Average turnaround', 'averageTurnaround', true, lengthText),
  figure('Critical results', 'criticalResults', true),
  figure('Rejected samples', 'rejectedSamples', true),
];
/** Only where there was something to compare with. */
const comparedWith = ({ before, former }: Compared): string | undefined =>
  before && Object.values(before).some(Boolean)
    ? `Compared with ${formatDay(former.start)} to ${formatDay(former.end)}`
    : undefined;
/**
 * The columns of the table that goes with the chart: one row per bucket, with the date on which
 * the bucket is filed.
 */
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
  const period = usePeriod('laboratory analytics period', 'This Month', ANALYTICS_PERIODS);
  // The preset names double as codes: `computeAnalyticsPeriod` compares the code with texts such
  // as 'This Month'. Any other code takes the given days, and a missing start or end falls back to
  // 30 days ago or today. Renaming a preset in one place only would therefore send it down that
  // path.
  const spanOf = (days?: DayRange) => computeAnalyticsPeriod(period.code, days?.start, days?.end);

  // These serve the labels and the export; the two loaders work out their span from the days
  // handed to them.
  const { startDate, endDate, label, volumePeriod } = spanOf(period.days);
  const save = useAction(
    async () => {
      // An empty answer ends in a notice, and no file is written.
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
  return (
    <div className="lan-page">
      <Report title="Analytics" period={period} tools={<SaveFileButton of={save} />}>
        <ActionError of={save} />
        <ReportFigures
          title="Figures"
          figures={FIGURES}
          load={async (days, signal): Promise<Compared> => {
            const span = spanOf(days);
            // A period still running is compared with equally many days: on 15 December, 'This
            // Month' is set against 1 to 15 November, not the whole month.
            const former = comparedDays(span);
            // Only the second request has a catch. If the former days fail, the figures still show
            // without trends; if the current ones fail, the whole load fails.
            const [now, before] = await Promise.all([
              labAnalyticsService.getSummary({ startDate: span.startDate, endDate: span.endDate }, signal),
              labAnalyticsService
                .getSummary({ startDate: former.start, endDate: former.end }, signal)
                .catch(() => undefined),
            ]);
            return { now, before, former };
          }}
          note={comparedWith}
        />
        <ReportChart
          wide
          title="Test volume"
          detail={`Tests ordered a ${volumePeriod === 'weekly' ? 'week' : 'day'}, ${label}`}
          load={(days, signal) => {
            const span = spanOf(days);
            const query = { startDate: span.startDate, endDate: span.endDate, period: span.volumePeriod };
            return labAnalyticsService.getVolume(query, signal);
          }}
          columns={columns}
          height={300}
          summary={buckets =>
            `${buckets.reduce((sum, { totalTests }) => sum + totalTests, 0)} tests in ${label}. The table has the figures.`
          }
        >
          {buckets => <VolumeChart buckets={buckets} />}
        </ReportChart>
      </Report>
    </div>
  );
}
