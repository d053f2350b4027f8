/*
 * Turns the answers about revenue, payers, ages of debt and the dashboard into one shape each,
 * whichever field names a server uses. The functions are pure and make no calls. Two helpers
 * decide what a gap means: `amount` makes it 0, while `numberAt` leaves it undefined, so a screen
 * can tell "nothing" from "not told".
 */
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  isRecord,
  listOf,
} from '#core/kit/answers';

/** What came in, was written off and was credited in one month. */
export interface RevenueMonth {
  month: string;
  year: string;
  revenue: number;
  writeOffs: number;
  credits: number;
}

/** One kind of payer, or one age of what is owed, with its sum. */
export interface RevenueShare {
  name: string;
  amount: number;
  count?: number;
  /** Its part of all, in percent. */
  percentage?: number;
}

export interface PayerMix {
  shares: RevenueShare[];
  totalThisMonth?: number;
}

/** The facility's figures of today. What the server does not tell is missing. */
export interface DashboardStats extends Fields {
  today?: number;
  monthly?: number;
  pending?: number;
  writeOffsMonthly?: number;
  totalInvoices?: number;
  paidCount?: number;
  pendingCount?: number;
  overdueCount?: number;
  /**
   * Unlike the other figures, these are 0 where the server tells nothing.
   */
  claimCounts: { pending: number; approved: number; rejected: number };
}

/**
 * Takes the first name whose value reads as a number, not merely the first that is present. A 0
 * counts as found, so later names don't replace it.
 */
const numberAt = (record: Fields, ...names: string[]): number | undefined =>
  asNumber(names.map(name => record[name]).find(value => asNumber(value) !== undefined));
const amount = (value: unknown) => asNumber(value) ?? 0;

export const revenueMonthsOf = (answer: unknown): RevenueMonth[] =>
  expectList(answer, 'months').map(row => ({
    month: asText(firstOf(row.month, row.label)),
    year: asText(row.year),
    revenue: amount(row.revenue),
    writeOffs: amount(row.writeOffs),
    credits: amount(row.credits),
  }));

const shareOf = (row: Fields): RevenueShare => ({
  name: asText(firstOf(row.payerType, row.bucket, row.name, row.label)) || 'Other',
  amount: amount(firstOf(row.amount, row.total, row.value)),
  count: numberAt(row, 'count', 'invoiceCount'),
  percentage: numberAt(row, 'percentage'),
});

export function payerMixOf(answer: unknown): PayerMix {
  const shares = expectList(answer, 'breakdown').map(shareOf);
  // The total stands beside the list, so it is looked for in `data` where the answer is wrapped,
  // else in the answer itself.
  const holder = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  return { shares, totalThisMonth: isRecord(holder) ? numberAt(holder, 'totalThisMonth') : undefined };
}

/**
 * The label shown, then the field names under which servers send that age. The order is both that
 * of the display and, within a row, that of precedence.
 */
const AGES: [name: string, ...fields: string[]][] = [
  ['Current', 'current'],
  ['1 – 30', 'days_1_30', 'days1to30'],
  ['31 – 60', 'days_31_60', 'days31to60'],
  ['61 – 90', 'days_61_90', 'days61to90'],
  ['90+', 'days_over_90', 'days_91_plus', 'days90plus'],
];

/** Some servers send a list of ages, others one field for each. */
export function agingOf(answer: unknown): RevenueShare[] {
  const list = listOf(answer, 'buckets');
  if (list.length > 0) return list.map(shareOf);
  const record = expectRecord(answer, 'buckets');
  // An empty list is an answer too: no ages. Fields beside it are not taken for ages.
  if (Array.isArray(record.buckets)) return [];
  // An age with none of its fields is left out, while one sent as null stays with 0. So
  // `days1to30: 250` alone gives a single share, "1 – 30" with 250. If the value is a record, its
  // count and percentage are kept, but the label comes from the table.
  return AGES.flatMap(([name, ...fields]) => {
    const value = fields.map(field => record[field]).find(each => each !== undefined);
    if (value === undefined) return [];
    return isRecord(value) ? { ...shareOf(value), name } : { name, amount: amount(value) };
  });
}

export function dashboardStatsOf(answer: unknown): DashboardStats {
  const stats = expectRecord(answer);
  const revenue = isRecord(stats.revenue) ? stats.revenue : {};
  const claims = isRecord(stats.claims) ? stats.claims : {};
  // The raw fields go first, so the figures below replace those of the same name, even with
  // undefined. Nested figures win over flat ones: `revenue.today` of 120 beats a `todayRevenue` of
  // 90.
  return {
    ...stats,
    today: numberAt(revenue, 'today') ?? numberAt(stats, 'todayRevenue', 'revenueToday', 'dailyRevenue'),
    monthly:
      numberAt(revenue, 'monthly') ?? numberAt(stats, 'monthlyRevenue', 'revenueMonthly', 'totalRevenue'),
    pending:
      numberAt(revenue, 'pending') ?? numberAt(stats, 'pendingAmount', 'pendingRevenue', 'outstandingAmount'),
    writeOffsMonthly: numberAt(revenue, 'writeOffsMonthly') ?? numberAt(stats, 'writeOffsMonthly'),
    totalInvoices: numberAt(stats, 'totalInvoices', 'total', 'count'),
    paidCount: numberAt(stats, 'paidCount', 'paid', 'paidInvoices'),
    pendingCount: numberAt(stats, 'pendingCount', 'pendingInvoices'),
    overdueCount: numberAt(stats, 'overdueCount', 'overdue', 'overdueInvoices'),
    claimCounts: {
      pending: amount(claims.pending),
      approved: amount(claims.approved),
      rejected: amount(claims.rejected),
    },
  };
}
