import { invoicingService } from '#areas/billing/services/invoicingService';
import type { PayerMix, RevenueMonth, RevenueShare } from '#areas/billing/services/revenueAnswers';
import type { Fields } from '#core/kit/answers';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { expectFields } from '../analytics/analyticsRules';
import { ArAgingChart, RevenueTrendChart } from '../analytics/charts';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { AnalyticsKpiTile } from '../shared/AnalyticsKpiTile';
import { downloadAnalyticsCsv } from '../shared/downloadAnalyticsCsv';
import { ReportDonutChart } from '../shared/ReportDonutChart';
import { formatCompactDollars, formatWholeDollars } from '../shared/reportFormats';
import { useReportThresholds } from '../shared/reportThresholds';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';
import {
  agingSums,
  billingTotals,
  legendOf,
  type MoneySlice,
  mixSlices,
  monthRows,
  payerSlices,
} from './financialRules';
import type { ReportTabProps } from './reportTabProps';
import { useRevenueMix } from './sections';
import { TilesOldness } from './TilesOldness';
import { useExport } from './useExport';

const MONTHS = 6;

const list = <Row,>(data: unknown): readonly Row[] => {
  if (!Array.isArray(data)) throw new Error('Could not load this section.');
  return data;
};

function useFinances(period: ReportTabProps['period']) {
  const trend = useAnalyticsSection<readonly RevenueMonth[]>({
    sectionKey: 'financial:revenueTrend',
    loader: () => invoicingService.getRevenueTrend(MONTHS),
    read: list,
  });
  const payers = useAnalyticsSection<PayerMix>({
    sectionKey: 'financial:payer',
    loader: () => invoicingService.getPayerMix(),
    read: data => expectFields(data) as unknown as PayerMix,
  });
  const aging = useAnalyticsSection<readonly RevenueShare[]>({
    sectionKey: 'financial:aging',
    loader: () => invoicingService.getArAging(),
    read: list,
  });
  const stats = useAnalyticsSection<Fields>({
    sectionKey: 'financial:dashboard',
    loader: () => invoicingService.getDashboardStats(),
    read: expectFields,
  });
  return { trend, payers, aging, stats, mix: useRevenueMix(period) };
}

/** The hospital's money: what comes in, from whom, and what is still owed. */
export function FinancialReportTab({ period, onNavigate }: ReportTabProps) {
  const finances = useFinances(period);
  const { trend, payers, aging, mix } = finances;
  const file = useExport();
  const billing = { label: 'Billing →', onClick: () => onNavigate?.('billing') };
  const exporting = (stem: string, table: Parameters<typeof downloadAnalyticsCsv>[1]) => ({
    label: 'Export CSV',
    onClick: () => file.run(() => downloadAnalyticsCsv(stem, table)),
  });
  const months = monthRows(trend.data ?? []);
  const total = months.reduce((sum, { revenue }) => sum + revenue, 0);
  const hasMoved = months.some(({ revenue, writeOffs, credits }) => revenue || writeOffs || credits);
  const buckets = (aging.data ?? []).map(({ name, amount, count }) => ({
    bucket: name,
    amount,
    count: count ?? null,
  }));
  const owed = agingSums(aging.data ?? []);
  const slices = mix.data === undefined ? [] : mixSlices(mix.data);
  const paid = payerSlices(payers.data?.shares ?? []);
  const thisMonth = payers.data?.totalThisMonth;
  return (
    <>
      <TilesOldness of={[trend, finances.stats]} />
      <FinancialTiles {...finances} onNavigate={onNavigate} />
      <div className="ra-grid ra-halves">
        <AnalyticsChartCard
          title="Revenue trend"
          subtitle="Last 6 months · realised revenue from payments"
          section={trend}
          rows={() => (hasMoved ? months : [])}
          columns={[
            { id: 'month', title: 'Month', value: row => row.x },
            { id: 'revenue', title: 'Revenue', value: row => row.revenue },
            { id: 'writeOffs', title: 'Written off', value: row => row.writeOffs },
            { id: 'credits', title: 'Credited', value: row => row.credits },
          ]}
          height={290}
          emptyText="No revenue data yet."
          actions={[
            billing,
            exporting(
              'revenue-trend-6m',
              months.map(({ x, ...row }) => ({ month: x, ...row })),
            ),
          ]}
        >
          {rows => (
            <>
              <RevenueTrendChart data={rows} />
              {total > 0 && (
                <p className="ra-note" style={{ marginTop: 6 }}>
                  {`Total ${formatWholeDollars(total)} over ${rows.length} months · Mean ${formatCompactDollars(total / rows.length)}/month`}
                </p>
              )}
            </>
          )}
        </AnalyticsChartCard>
        <AnalyticsCard
          title="Revenue mix"
          subtitle="Breakdown by service line for the selected period"
          section={mix}
          empty={slices.length === 0}
          emptyText="No revenue mix data for this period."
          actions={
            slices.length > 0
              ? [
                  exporting(
                    `revenue-mix-${period.from}-to-${period.to}`,
                    slices.map(each => ({ ...each })),
                  ),
                ]
              : []
          }
        >
          <ReportDonutChart
            data={slices}
            height={220}
            valueFormatter={formatWholeDollars}
            centreLabel={{ title: 'Total', value: formatCompactDollars(sumOf(slices)) }}
          />
          <Legend slices={legendOf(slices)} />
        </AnalyticsCard>
        <AnalyticsChartCard
          title="Accounts receivable — aging"
          time="now"
          subtitle={
            owed.total > 0
              ? `${formatCompactDollars(owed.total)} outstanding · buckets by days past due`
              : 'Buckets by days past due'
          }
          section={aging}
          rows={() => (owed.total > 0 ? buckets : [])}
          columns={[
            { id: 'bucket', title: 'Days past due', value: row => row.bucket },
            { id: 'amount', title: 'Amount', value: row => row.amount },
            { id: 'count', title: 'Invoices', value: row => row.count },
          ]}
          height={270}
          emptyText="No outstanding invoices."
          actions={[billing, exporting('ar-aging', buckets)]}
        >
          {rows => (
            <>
              <ArAgingChart data={rows} />
              <p className="ra-note" style={{ marginTop: 6 }} data-alert={owed.pastDue > 0 || undefined}>
                {`Past due ${formatWholeDollars(owed.pastDue)} · Current ${formatWholeDollars(owed.current)}`}
              </p>
            </>
          )}
        </AnalyticsChartCard>
        <AnalyticsCard
          title="Payer mix"
          time="this month"
          subtitle={
            thisMonth === undefined
              ? 'Month-to-date revenue by payer type'
              : `${formatCompactDollars(thisMonth)} MTD · by payer type`
          }
          section={payers}
          empty={paid.length === 0}
          emptyText="No payer-mix data for this month."
          actions={
            paid.length > 0
              ? [
                  exporting(
                    'payer-mix',
                    paid.map(({ name, value, percentage, colour }) => ({ name, value, percentage, colour })),
                  ),
                ]
              : []
          }
        >
          <ReportDonutChart
            data={paid}
            height={220}
            valueFormatter={formatWholeDollars}
            centreLabel={{ title: 'MTD', value: formatCompactDollars(thisMonth ?? sumOf(paid)) }}
          />
          <Legend slices={paid} />
        </AnalyticsCard>
      </div>
    </>
  );
}

const sumOf = (slices: readonly MoneySlice[]) => slices.reduce((sum, { value }) => sum + value, 0);

const Legend = ({ slices }: { slices: readonly MoneySlice[] }) => (
  <ul className="ra-lines">
    {slices.map(({ name, value, colour, percentage }) => (
      <li key={name}>
        <span>
          <i className="ra-legend-dot" style={{ background: colour }} />
          {name}
        </span>
        <b>
          {formatCompactDollars(value)}
          {percentage !== undefined && ` · ${Math.round(percentage)}%`}
        </b>
      </li>
    ))}
  </ul>
);

type TilesProps = Omit<ReturnType<typeof useFinances>, 'mix' | 'payers'> & Pick<ReportTabProps, 'onNavigate'>;

function FinancialTiles({ trend, aging, stats, onNavigate }: TilesProps) {
  const { collectionRateGoodPct, collectionRateWarnPct } = useReportThresholds();
  const open = () => onNavigate?.('billing');
  const revenue = (trend.data ?? []).map(month => month.revenue);
  const total = revenue.reduce((sum, each) => sum + each, 0);
  const { billed, outstanding, pastDue: told, rate } = billingTotals(stats.data);
  const buckets = aging.data ?? [];
  const pastDue = told ?? agingSums(buckets).pastDue;
  const isKnown = told !== null || buckets.length > 0;
  const failed = (section: { data: unknown; error?: string }) =>
    section.data === undefined && section.error ? { error: section.error } : {};
  return (
    <div className="rp-tiles">
      <AnalyticsKpiTile
        label="Revenue Total (6mo)"
        value={formatCompactDollars(total)}
        spark={revenue}
        loading={trend.loading}
        empty={total === 0}
        onClick={open}
        {...failed(trend)}
      />
      <AnalyticsKpiTile
        label="Revenue (avg / mo)"
        value={formatCompactDollars(revenue.length > 0 ? total / revenue.length : 0)}
        loading={trend.loading}
        empty={total === 0}
        onClick={open}
        {...failed(trend)}
      />
      <AnalyticsKpiTile
        label="Total Billed"
        state="All invoices"
        value={formatCompactDollars(billed)}
        loading={stats.loading}
        empty={billed === null}
        onClick={open}
        {...failed(stats)}
      />
      <AnalyticsKpiTile
        label="Collection Rate"
        state="All invoices"
        value={rate}
        unit="%"
        loading={stats.loading}
        empty={rate === null}
        tone={
          rate === null
            ? undefined
            : rate >= collectionRateGoodPct
              ? 'good'
              : rate >= collectionRateWarnPct
                ? 'default'
                : 'warn'
        }
        onClick={open}
        {...failed(stats)}
      />
      <AnalyticsKpiTile
        label="Outstanding"
        state="Now"
        value={formatCompactDollars(outstanding)}
        loading={stats.loading}
        empty={outstanding === null}
        tone={outstanding === null ? undefined : outstanding > 0 ? 'warn' : 'good'}
        onClick={open}
        {...failed(stats)}
      />
      <AnalyticsKpiTile
        label="Past-Due Total"
        state="Now"
        value={formatCompactDollars(pastDue)}
        loading={aging.loading && stats.loading}
        empty={!isKnown}
        tone={!isKnown ? undefined : pastDue > 0 ? 'alert' : 'good'}
        onClick={open}
        {...(isKnown ? {} : failed(aging))}
      />
    </div>
  );
}
