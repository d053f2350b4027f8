import { asNumber, asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { lastDays } from '#core/kit/periods';
import type { SurveillanceAlert } from '../services/surveillanceAlert';

/** What can be done with an alert in each state. Steps may be left out, none leads back. */
export const ALERT_STATUS_ACTIONS: Readonly<Record<string, readonly AlertStep[]>> = {
  new: ['Acknowledge', 'Investigate', 'Resolve'],
  acknowledged: ['Investigate', 'Resolve'],
  investigating: ['Resolve'],
};
export type AlertStep = 'Acknowledge' | 'Investigate' | 'Resolve';

/** The state of an alert once a step is done. */
export const STATUS_AFTER: Readonly<Record<AlertStep, string>> = {
  Acknowledge: 'acknowledged',
  Investigate: 'investigating',
  Resolve: 'resolved',
};

export const ALERT_PERIODS = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: 'last-7', label: 'Last 7 Days', days: lastDays(7) },
  { value: 'last-30', label: 'Last 30 Days', days: lastDays(30) },
  { value: 'last-90', label: 'Last 90 Days', days: lastDays(90) },
  { value: 'all', label: 'All Time' },
];

export interface AlertFilters {
  /** "All", or a state with a capital. */
  status: string;
  severity: string;
  programCode: string;
  search: string;
  geographyCode: string;
}
export const NO_FILTERS: AlertFilters = {
  status: 'All',
  severity: '',
  programCode: '',
  search: '',
  geographyCode: '',
};

/** What somebody wants to see who comes from another page: an alert by its title, or those of one state. */
export function wantedFilters({ status, search }: Fields): AlertFilters | undefined {
  if (!status && !search) return undefined;
  return { ...NO_FILTERS, status: asText(status) || NO_FILTERS.status, search: asText(search) };
}

export const isNarrowed = (filters: AlertFilters): boolean =>
  Object.entries(filters).some(([name, value]) => value !== NO_FILTERS[name as keyof AlertFilters]);

/** What list and file are asked for: a filter that narrows nothing is left out. */
export function alertQuery({ status, ...others }: AlertFilters, fromDate?: string, toDate?: string): Fields {
  const set = Object.entries(others).filter(([, value]) => value !== '');
  return {
    ...(status !== 'All' && { status: status.toLowerCase() }),
    fromDate,
    toDate,
    ...Object.fromEntries(set),
  };
}

export interface AlertSummaryCounts {
  total: number;
  critical: number;
  investigating: number;
  newCount: number;
}

/** The figures above the list; what the server does not count is counted in its cards. */
export function alertCounts(answer: unknown): AlertSummaryCounts | undefined {
  const root = inside(answer);
  const body = isRecord(root.data) ? root.data : root;
  const cards = listOf<Fields>(answer, 'cards').filter(isRecord);
  if (Object.keys(body).length === 0 && !Array.isArray(answer)) return undefined;
  const having = (field: string, word: string) =>
    cards.filter(card => asText(card[field]).toLowerCase() === word).length;
  return {
    total: asNumber(body.total) ?? cards.length,
    critical: asNumber(body.critical) ?? having('severity', 'critical'),
    investigating: asNumber(body.investigating) ?? having('status', 'investigating'),
    newCount: asNumber(firstOf(body.new, body.newCount)) ?? having('status', 'new'),
  };
}

/** How many alerts wait for somebody that were raised before the days of the list: nobody would look for them. */
export function olderOpen(all: AlertSummaryCounts, shown: AlertSummaryCounts): number {
  const open = ({ newCount, investigating }: AlertSummaryCounts) => newCount + investigating;
  return Math.max(0, open(all) - open(shown));
}

/** What somebody did with an alert on this page. */
export interface TakenStep {
  id: string;
  from: string;
  to: string;
  at: number;
}

/** The figures with the steps that they don't know yet: without a connection no others come. */
export function countsAfter(counts: AlertSummaryCounts, steps: readonly TakenStep[]): AlertSummaryCounts {
  const moved = (state: string) =>
    steps.filter(({ to }) => to === state).length - steps.filter(({ from }) => from === state).length;
  return {
    ...counts,
    newCount: Math.max(0, counts.newCount + moved('new')),
    investigating: Math.max(0, counts.investigating + moved('investigating')),
  };
}

/** When it was raised: in the server's own words, else by its time. */
export function alertTime({ generated, createdAt }: SurveillanceAlert): string {
  const at = parseMoment(createdAt);
  if (generated || !at) return generated || '—';
  return at.toLocaleString(undefined, { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' });
}
