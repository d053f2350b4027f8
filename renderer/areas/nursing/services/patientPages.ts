import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { expectPage, type Fields, isRecord, recordOf } from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';

/** One page of a list of patients. */
export interface PatientPage<Row = Fields> {
  rows: Row[];
  total?: number;
  /** What the server could not work out. */
  degraded?: Fields;
}

export interface PatientPages<Row = Fields> {
  list: Row[];
  /** How many there are; unknown where neither the server nor the last page says it. */
  total?: number;
  /** There are more than were read. */
  truncated: boolean;
  /** A page could not be read. */
  failed: boolean;
  degraded?: Fields;
  pagesRead: number;
}

export interface PageLimits {
  limit: number;
  maxPages: number;
}

export type PageReader<Row = Fields> = (page: number, signal?: AbortSignal) => Promise<PatientPage<Row>>;

const AT_ONCE = 4;

const isLast = <Row>(page: PatientPage<Row> | undefined, { limit }: PageLimits) =>
  page !== undefined && page.rows.length < limit;

/** Whether the first page does not hold everybody. */
export const hasMorePages = <Row>(first: PatientPage<Row>, limits: PageLimits): boolean =>
  !isLast(first, limits) && !(first.total !== undefined && first.total <= first.rows.length);

/** The pages after the first one: together where the server says how many there are, else a few at a time. */
export async function readOtherPages<Row>(
  first: PatientPage<Row>,
  read: PageReader<Row>,
  limits: PageLimits,
  signal?: AbortSignal,
): Promise<(PatientPage<Row> | undefined)[]> {
  const { limit, maxPages } = limits;
  const known = first.total === undefined ? undefined : Math.ceil(first.total / limit);
  const last = Math.min(maxPages, known ?? maxPages);
  const pages: (PatientPage<Row> | undefined)[] = [];
  const step = known === undefined ? AT_ONCE : last;
  for (let from = 2; from <= last; from += step) {
    const numbers = Array.from({ length: Math.min(step, last - from + 1) }, (_, at) => from + at);
    const answers = await Promise.allSettled(numbers.map(page => read(page, signal)));
    signal?.throwIfAborted();
    pages.push(...answers.map(each => (each.status === 'fulfilled' ? each.value : undefined)));
    if (pages.some(page => page === undefined || isLast(page, limits))) break;
  }
  return pages;
}

/** What was read as one list, each patient once. A page that failed is `undefined`. */
export function joinPages<Row>(
  pages: readonly (PatientPage<Row> | undefined)[],
  keyOf: (row: Row) => string,
  limits: PageLimits,
): PatientPages<Row> {
  const found = new Map<string, Row>();
  let total: number | undefined;
  let degraded: Fields | undefined;
  for (const page of pages) {
    total = page?.total ?? total;
    if (page?.degraded) degraded = { ...degraded, ...page.degraded };
    for (const row of page?.rows ?? []) {
      const key = keyOf(row) || `#${found.size}`;
      if (!found.has(key)) found.set(key, row);
    }
  }
  const list = [...found.values()];
  const failed = pages.some(page => page === undefined);
  const read = pages.filter(page => page !== undefined);
  const isWhole = isLast(read.at(-1), limits) || (total !== undefined && list.length >= total);
  const complete = !failed && isWhole;
  return {
    list,
    total: total ?? (complete ? list.length : undefined),
    truncated: !failed && !isWhole,
    failed,
    degraded,
    pagesRead: read.length,
  };
}

const plural = (count: number) => `${count.toLocaleString('en')} patients`;

/** What has to be said of a list that is not whole. */
export function patientListNotice({
  truncated,
  failed,
  list,
  total,
}: Pick<PatientPages<unknown>, 'truncated' | 'failed' | 'list' | 'total'>): string | null {
  if (failed)
    return list.length > 0
      ? `Showing ${plural(list.length)}. The list could not be fully loaded, so some may be missing.`
      : 'The patient list could not be loaded.';
  if (!truncated) return null;
  const shown = total ? `${list.length.toLocaleString('en')} of ${plural(total)}` : plural(list.length);
  return `Showing the first ${shown}. Narrow the view to see the rest.`;
}

export const ACTIVE_PAGES: PageLimits = { limit: 100, maxPages: 25 };

/** Everybody who is in the hospital, page by page. */
export const readActivePatients =
  (query: ReadQuery = {}): PageReader =>
  async (page, signal) => {
    const answer = await dashboardAnalyticsService.getActivePatients(
      { type: 'ALL', ...query, page, limit: ACTIVE_PAGES.limit },
      signal,
    );
    const inner = recordOf(answer) ?? {};
    const degraded = [inner.degraded, isRecord(answer) ? answer.degraded : undefined].find(isRecord);
    return { ...expectPage(answer, 'patients'), degraded };
  };
