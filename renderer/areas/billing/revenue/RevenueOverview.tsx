import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { seriesColor } from '#ui/charts/chartColors';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { invoicingService } from '../services/invoicingService';
import type { DashboardStats, RevenueMonth, RevenueShare } from '../services/revenueAnswers';
import { barHeight, largestOf, slicesOf } from './revenueRules';
import './revenue.css';

const CHANGES = ['invoices', 'payments', 'write-offs', 'credit-notes'];
const color = (index: number) => `var(--mantine-color-${seriesColor(index).replace('.', '-')})`;
const compact = (amount: number) => formatMoney(amount, { compact: true });

const SERIES = [
  ['revenue', 'Revenue'],
  ['writeOffs', 'Write-Offs'],
  ['credits', 'Credits'],
] as const;

/** How the facility earns: by month, by who paid, and how long it waits for its money. */
export function RevenueOverview({ stats }: { stats: LoadedState<DashboardStats> }) {
  const [range, setRange] = useKept<'6m' | '12m'>('billing trend', '6m');
  const months = range === '6m' ? 6 : 12;
  const trend = useLoaded({
    choice: [months],
    load: signal => invoicingService.getRevenueTrend(months, signal),
    changes: CHANGES,
  });
  const payers = useLoaded({ load: signal => invoicingService.getPayerMix(signal), changes: CHANGES });
  const aging = useLoaded({ load: signal => invoicingService.getArAging({}, signal), changes: CHANGES });
  return (
    <div className="rv-cards">
      <div className="rv-wide">
        <Loaded from={trend} failed="The revenue by month could not be loaded.">
          {rows => (
            <Trend
              rows={rows}
              tools={
                <ViewTabs
                  label="Months"
                  value={range}
                  onChange={setRange}
                  options={[
                    { value: '6m', label: '6 months' },
                    { value: '12m', label: '12 months' },
                  ]}
                />
              }
            />
          )}
        </Loaded>
      </div>
      <Loaded from={payers} failed="Who paid could not be loaded.">
        {mix => <PayerMix shares={mix.shares} total={mix.totalThisMonth} />}
      </Loaded>
      <Loaded from={aging} failed="What is owed could not be loaded.">
        {buckets => <Aging buckets={buckets} />}
      </Loaded>
      <div className="rv-wide">
        <PageCard title="Invoices and claims">
          <Loaded from={stats} failed="The counts could not be loaded.">
            {({ totalInvoices, paidCount, pendingCount, overdueCount, claimCounts }) => (
              <FactList
                facts={[
                  ['Invoices', totalInvoices?.toLocaleString('en')],
                  ['Paid', paidCount?.toLocaleString('en')],
                  ['Pending', pendingCount?.toLocaleString('en')],
                  ['Overdue', overdueCount?.toLocaleString('en')],
                  ['Claims pending', claimCounts.pending.toLocaleString('en')],
                  ['Claims approved', claimCounts.approved.toLocaleString('en')],
                  ['Claims rejected', claimCounts.rejected.toLocaleString('en')],
                ]}
              />
            )}
          </Loaded>
        </PageCard>
      </div>
    </div>
  );
}

function Legend({ names }: { names: readonly string[] }) {
  return (
    <ul className="rv-legend">
      {names.map((name, at) => (
        <li key={name}>
          <i style={{ background: color(at) }} />
          {name}
        </li>
      ))}
    </ul>
  );
}

function Trend({ rows, tools }: { rows: readonly RevenueMonth[]; tools: React.ReactNode }) {
  const largest = largestOf(rows);
  const total = rows.reduce((sum, { revenue }) => sum + revenue, 0);
  return (
    <ChartFrame
      title="Revenue by month"
      tools={tools}
      rows={rows}
      summary={`${compact(total)} came in over ${counted(rows.length, 'month')}.`}
      columns={[
        { id: 'month', title: 'Month', value: (row: RevenueMonth) => `${row.month} ${row.year}` },
        ...SERIES.map(([name, title]) => ({ id: name, title, value: (row: RevenueMonth) => row[name] })),
      ]}
    >
      <div className="rv-months">
        {rows.map(row => (
          <div
            key={`${row.month} ${row.year}`}
            className="rv-month"
            title={[
              `${row.month} ${row.year}`,
              ...SERIES.map(([name, title]) => `${title}: ${compact(row[name])}`),
            ].join('\n')}
          >
            <b>{compact(row.revenue)}</b>
            <div>
              {SERIES.map(([name], at) => (
                <i key={name} style={{ height: barHeight(row[name], largest), background: color(at) }} />
              ))}
            </div>
            <span>{row.month}</span>
          </div>
        ))}
      </div>
      <Legend names={SERIES.map(([, title]) => title)} />
    </ChartFrame>
  );
}

const shareColumns = [
  { id: 'name', title: 'Kind', value: (row: RevenueShare) => row.name },
  { id: 'amount', title: 'Amount', value: (row: RevenueShare) => row.amount },
  { id: 'count', title: 'Invoices', value: (row: RevenueShare) => row.count },
];

function PayerMix({ shares, total }: { shares: readonly RevenueShare[]; total?: number }) {
  const slices = slicesOf(shares);
  const all = total ?? slices.reduce((sum, { amount }) => sum + amount, 0);
  return (
    <ChartFrame
      title="Who paid this month"
      rows={slices}
      columns={shareColumns}
      height={210}
      empty="Nothing was paid this month yet"
      summary={slices.map(({ name, share }) => `${name} ${share}%`).join(', ')}
    >
      <div className="rv-mix">
        <svg viewBox="0 0 100 100" aria-hidden="true">
          {slices.map((slice, at) => (
            <circle
              key={slice.name}
              cx="50"
              cy="50"
              r="36"
              pathLength="100"
              style={{ stroke: color(at) }}
              strokeDasharray={`${slice.length} ${100 - slice.length}`}
              strokeDashoffset={25 - slice.start}
            >
              <title>
                {`${slice.name}\nAmount: ${compact(slice.amount)}\nInvoices: ${slice.count ?? '—'}\nShare: ${slice.share}%`}
              </title>
            </circle>
          ))}
          <text x="50" y="54">
            {compact(all)}
          </text>
        </svg>
        <ul>
          {slices.map((slice, at) => (
            <li key={slice.name}>
              <i style={{ background: color(at) }} />
              <span>{slice.name}</span>
              <span>{compact(slice.amount)}</span>
              <b>{slice.share}%</b>
            </li>
          ))}
        </ul>
      </div>
    </ChartFrame>
  );
}

function Aging({ buckets }: { buckets: readonly RevenueShare[] }) {
  const largest = Math.max(1, ...buckets.map(({ amount }) => amount));
  return (
    <ChartFrame
      title="What is owed, by age"
      rows={buckets}
      columns={shareColumns}
      height={210}
      empty="Nothing is owed"
      summary={buckets.map(({ name, amount }) => `${name}: ${compact(amount)}`).join(', ')}
    >
      <ul className="rv-ages">
        {buckets.map(({ name, amount, count }, at) => (
          <li key={name} title={`Outstanding: ${compact(amount)}\nInvoices: ${count ?? '—'}`}>
            <span>{name}</span>
            <b>{compact(amount)}</b>
            <i
              style={{
                width: `${Math.max(1, Math.round((amount / largest) * 100))}%`,
                background: at === buckets.length - 1 ? 'var(--mantine-color-critical-6)' : color(0),
              }}
            />
          </li>
        ))}
      </ul>
    </ChartFrame>
  );
}
