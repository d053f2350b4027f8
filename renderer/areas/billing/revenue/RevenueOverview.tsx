/*
 * The revenue report: income by month, who paid, what is owed by age, and counts of invoices and
 * claims. The first three load their own rows and redraw them as charts built from plain elements
 * and SVG, while the counts come from the `stats` the parent passes in. The shared `color`
 * function ties bars, slices and legends together by position. Each chart's load shapes its rows
 * first, so that drawing, summary and columns work on the same data.
 */
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import type { PeriodPreset } from '#core/kit/periods';
import { seriesColor } from '#ui/charts/chartColors';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { Report } from '#ui/report/Report';
import { ReportChart } from '#ui/report/ReportParts';
import { usePeriod } from '#ui/report/usePeriod';
import { invoicingService } from '../services/invoicingService';
import type { DashboardStats, RevenueMonth, RevenueShare } from '../services/revenueAnswers';
import { ageText, barHeight, largestOf, monthsUntil, type Slice, slicesOf } from './revenueRules';
import './revenue.css';

const CHANGES = ['invoices', 'payments', 'write-offs', 'credit-notes'];
/**
 * Turns a dotted colour name into Mantine's CSS variable: "blue.6" becomes
 * `var(--mantine-color-blue-6)`. Only the first dot is replaced.
 */
const color = (index: number) => `var(--mantine-color-${seriesColor(index).replace('.', '-')})`;
const compact = (amount: number) => formatMoney(amount, { compact: true });

/**
 * The order here sets the colours, since bars and legend both take theirs by index. `as const`
 * keeps the names as literal types, so that `row[name]` is known to be a field of `RevenueMonth`.
 */
const SERIES = [
  ['revenue', 'Revenue'],
  ['writeOffs', 'Write-Offs'],
  ['credits', 'Credits'],
] as const;

/**
 * The keys are the period codes and the values the number of months asked from the server. The
 * periods offered are built from this, so a new entry here also appears as a choice, with "6
 * months" as the pattern for its label.
 */
const MONTHS: Readonly<Record<string, number>> = { '6m': 6, '12m': 12 };
const PERIODS: readonly PeriodPreset[] = Object.entries(MONTHS).map(([value, months]) => ({
  value,
  label: `${months} months`,
  days: monthsUntil(months),
}));

/**
 * The amounts come from `SERIES`, so a series added there gets its column as well as its bar and
 * legend entry.
 */
const monthColumns = [
  { id: 'month', title: 'Month', value: (row: RevenueMonth) => `${row.month} ${row.year}` },
  ...SERIES.map(([name, title]) => ({ id: name, title, value: (row: RevenueMonth) => row[name] })),
];
/**
 * Serves both the payer chart and the ageing chart, whose rows share these three fields.
 */
const shareColumns = [
  { id: 'name', title: 'Kind', value: (row: RevenueShare) => row.name },
  { id: 'amount', title: 'Amount', value: (row: RevenueShare) => row.amount },
  { id: 'count', title: 'Invoices', value: (row: RevenueShare) => row.count },
];

/** How the facility earns: by month, by who paid, and how long it waits for its money. */
export function RevenueOverview({ stats }: { stats: LoadedState<DashboardStats> }) {
  // Only the month chart follows this period. It looks the code up in `MONTHS`, with 6 for an
  // unknown one; the other two carry a fixed time of their own.
  const period = usePeriod('billing trend', '6m', PERIODS);
  return (
    <Report title="Revenue" period={period} named exportAs="revenue">
      <ReportChart
        wide
        title="Revenue by month"
        load={(_, signal) => invoicingService.getRevenueTrend(MONTHS[period.code] ?? 6, signal)}
        changes={CHANGES}
        columns={monthColumns}
        summary={rows => {
          // Sums revenue alone; write-offs and credits are not taken off, so this is what came in
          // and not a net figure.
          const total = rows.reduce((sum, { revenue }) => sum + revenue, 0);
          return `${compact(total)} came in over ${counted(rows.length, 'month')}.`;
        }}
      >
        {rows => <Months rows={rows} />}
      </ReportChart>
      <ReportChart
        title="Who paid"
        time="this month"
        load={async (_, signal) => slicesOf((await invoicingService.getPayerMix(signal)).shares)}
        changes={CHANGES}
        columns={shareColumns}
        height={210}
        empty="Nothing was paid this month yet"
        summary={slices => slices.map(({ name, share }) => `${name} ${share}%`).join(', ')}
      >
        {slices => <PayerMix slices={slices} />}
      </ReportChart>
      <ReportChart
        title="What is owed, by age"
        time="now"
        load={async (_, signal) =>
          (await invoicingService.getArAging({}, signal)).map(({ name, ...age }) => ({
            ...age,
            name: ageText(name),
          }))
        }
        changes={CHANGES}
        columns={shareColumns}
        height={210}
        empty="Nothing is owed"
        summary={buckets => buckets.map(({ name, amount }) => `${name}: ${compact(amount)}`).join(', ')}
      >
        {buckets => <Aging buckets={buckets} />}
      </ReportChart>
      <div className="ui-report-wide">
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
    </Report>
  );
}

function Legend({ names }: { names: readonly string[] }) {
  // Colours go by position, so the names must come in the same order as the bars they explain.
  // They are also the React keys and must differ.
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

function Months({ rows }: { rows: readonly RevenueMonth[] }) {
  // One largest value for all rows and series, so that bar heights can be compared between months
  // as well as within one.
  const largest = largestOf(rows);
  return (
    <>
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
    </>
  );
}

function PayerMix({ slices }: { slices: readonly Slice[] }) {
  // The total in the middle of the ring is the sum of the slices, so it agrees with the amounts
  // listed beside it.
  const all = slices.reduce((sum, { amount }) => sum + amount, 0);
  // Each slice is a full circle of which only one dash is painted. `pathLength` makes the way
  // round count as 100, so a length of 30 gives the dash "30 70". SVG starts a circle at the
  // right; the offset of 25 moves the start back a quarter turn, to the top. A slice starting at
  // 40 gets the offset -15 and so begins 40 after the top. `length` and `start` must therefore be
  // on the scale of 100.
  return (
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
  );
}

function Aging({ buckets }: { buckets: readonly RevenueShare[] }) {
  // The 1 keeps the division below valid when there are no buckets or all amounts are 0. With
  // amounts of 200 and 50 the bars are 100% and 25% wide.
  const largest = Math.max(1, ...buckets.map(({ amount }) => amount));
  // A bar is at least 1% wide, so that a bucket with 0 keeps a visible mark. The critical colour
  // goes to the last bucket by position alone, so the order in which the buckets arrive matters.
  return (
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
  );
}
