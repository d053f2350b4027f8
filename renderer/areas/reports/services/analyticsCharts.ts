/*
 * Produces one chart series of revenue, appointments and labels for a period, in two separate
 * ways. readChartSeries looks through a ready-made answer for lists, data sets or points it
 * understands. buildChartSeries fetches appointments and billing figures instead, and
 * countChartSeries sorts them into the period's buckets. Both ways end in normalizeChartSeries,
 * which gives the lists one length; buildChartSeries alone then empties the revenue when billing
 * could not tell it.
 */
import { type Appointment, appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { apiClient } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import { asText, entriesIn, type Fields, isRecord } from '#core/kit/answers';
import { type DateValue, parseMoment, SHORT_MONTHS, timeNow, today, toIsoDay } from '#core/kit/dates';
import { getFacilityScope } from '#core/session/requestScope';
import { bodyOf, fieldOf, present, toAnalyticsNumber, upperPeriod } from './analyticsReading';

/**
 * Revenue and appointments over a period. The three lists are of one length, but for a revenue that nobody could
 * tell: it is an empty list, and no zeros.
 */
export interface AnalyticsChartSeries {
  revenue: number[];
  appointments: number[];
  labels: string[];
}

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

const REVENUE = ['revenue', 'revenueAmount', 'amount', 'totalRevenue'];
const APPOINTMENTS = ['appointments', 'appointmentCount', 'count', 'totalAppointments'];
const LABEL = ['label', 'period', 'date', 'bucket', 'name', 'key', 'x'];
const VALUE = ['value', 'amount', 'total', 'count', 'y'];

const labelOf = (point: unknown) => (isRecord(point) ? asText(fieldOf(point, LABEL)) : '');
/**
 * The preferred names are tried before the general ones, so `{ revenue: 50, value: 7 }` read with
 * REVENUE gives 50. A point that is no record is read as the figure itself.
 */
const pointValue = (point: unknown, preferred: readonly string[]) =>
  toAnalyticsNumber(isRecord(point) ? fieldOf(point, [...preferred, ...VALUE]) : point);

function madeLabel(period: string, at: number, count: number): string {
  switch (period) {
    case 'DAILY':
      // The points are spread evenly over 24 hours: with 8 points, the one at place 3 becomes
      // "9:00", and with 5 points, place 2 gives 9.6 and so "10:00".
      return `${count === 24 ? at : count === 12 ? at * 2 : Math.round((24 / count) * at)}:00`;
    case 'WEEKLY':
      return WEEKDAYS[at] ?? `Day ${at + 1}`;
    case 'MONTHLY':
      return `Week ${at + 1}`;
    case 'YEARLY':
      return SHORT_MONTHS[at] ?? `Month ${at + 1}`;
    default:
      return `Point ${at + 1}`;
  }
}

/** Lists of any lengths as one series; labels that are missing are made from the period. */
export function normalizeChartSeries(
  revenue: readonly unknown[] = [],
  appointments: readonly unknown[] = [],
  labels: readonly unknown[] = [],
  period: unknown = 'daily',
): AnalyticsChartSeries {
  // The longest list decides the length. Places that a shorter list of figures lacks are read as
  // undefined and become 0, so one missing list turns into a row of zeros.
  const count = Math.max(revenue.length, appointments.length, labels.length);
  const places = Array.from({ length: count }, (_, at) => at);
  // A list of nothing but blanks comes out empty here and counts as no labels at all, so that the
  // period makes them. Once a single label remains, gaps at the end are called "Point n" instead.
  const given = labels
    .map(label => asText(isRecord(label) ? fieldOf(label, ['label', 'date', 'period', 'name']) : label))
    .filter(Boolean);
  return {
    revenue: places.map(at => toAnalyticsNumber(revenue[at])),
    appointments: places.map(at => toAnalyticsNumber(appointments[at])),
    labels: places.map(at =>
      given.length > 0 ? (given[at] ?? `Point ${at + 1}`) : madeLabel(upperPeriod(period), at, count),
    ),
  };
}

/** Beside each other: lists of revenue, of appointments and of labels. */
function ofLists(body: Fields, period: unknown): AnalyticsChartSeries | undefined {
  const revenue = fieldOf(body, ['revenue', 'revenueData', 'revenueSeries', 'revenueChart']);
  const names = ['appointments', 'appointmentsData', 'appointmentData', 'appointmentSeries', 'visits'];
  const appointments = fieldOf(body, names);
  const points = { revenue: entriesIn(revenue), appointments: entriesIn(appointments) };
  // One filled list is enough, and the other is then filled up with zeros. With both empty,
  // undefined lets readChartSeries go on to ofSets and the next candidate.
  if (points.revenue.length === 0 && points.appointments.length === 0) return undefined;
  const own = entriesIn(fieldOf(body, ['labels', 'dates', 'categories', 'xAxis', 'periods']));
  const [first, second] = [points.revenue.map(labelOf), points.appointments.map(labelOf)];
  // Without labels of the body's own, the list with more labelled points provides them; when both
  // have equally many, the revenue points win.
  const labelled = (labels: string[]) => labels.filter(Boolean).length;
  return normalizeChartSeries(
    points.revenue.map(point => pointValue(point, REVENUE)),
    points.appointments.map(point => pointValue(point, APPOINTMENTS)),
    own.length > 0 ? own : labelled(first) >= labelled(second) ? first : second,
    period,
  );
}

/** As chart libraries want it: sets of data that say what they are. */
function ofSets(body: Fields, period: unknown): AnalyticsChartSeries | undefined {
  const sets = entriesIn(body.datasets ?? body.series).filter(isRecord);
  const named = (words: RegExp) =>
    sets.find(set => words.test(asText(set.label || set.name || set.key))) as Fields | undefined;
  const revenue = named(/revenue|income|sales/i);
  const appointments = named(/appointment|visit|booking/i);
  const pointsOf = (set?: Fields) => entriesIn(set?.data || set?.values || set?.points);
  const [first, second] = [pointsOf(revenue), pointsOf(appointments)];
  if (first.length === 0 && second.length === 0) return undefined;
  // The first that is neither undefined nor null is taken, so an empty list in `body.labels` still
  // wins over the labels of the sets, and the labels are then made from the period.
  const labels = present(body.labels, revenue?.labels, appointments?.labels, first.map(labelOf));
  return normalizeChartSeries(
    first.map(point => pointValue(point, REVENUE)),
    second.map(point => pointValue(point, APPOINTMENTS)),
    entriesIn(labels),
    period,
  );
}

/** The series of an answer, in whichever of the servers' shapes it came. */
export function readChartSeries(answer: unknown, period?: unknown): AnalyticsChartSeries | undefined {
  const body = bodyOf(answer);
  // bodyOf has already unwrapped one `data`; these are the places one level further in. The body
  // itself is tried first, and the first candidate that yields a series ends the search.
  const inner = isRecord(body) ? [body.data, body.chart, body.charts, body.result] : [];
  for (const candidate of [body, ...inner]) {
    // Each point of such a list feeds both figures and its own label. A list without a single
    // record, such as bare numbers, is passed over, since nothing says which figure it holds.
    if (Array.isArray(candidate) && candidate.some(isRecord)) {
      return normalizeChartSeries(
        candidate.map(point => pointValue(point, REVENUE)),
        candidate.map(point => pointValue(point, APPOINTMENTS)),
        candidate.map(labelOf),
        period,
      );
    }
    const found = isRecord(candidate) && (ofLists(candidate, period) ?? ofSets(candidate, period));
    if (found) return found;
  }
  return undefined;
}

interface Buckets {
  labels: string[];
  /** Days before today, or months before this one. */
  from: (now: Date) => Date;
  /**
   * The place in `labels` that a moment belongs to. It must stay below the length of `labels`,
   * because countChartSeries raises the count at that place without checking it.
   */
  placeOf: (moment: Date) => number;
}

/**
 * Midnight, local time, so the whole first day counts. Date carries a day below 1 into the month
 * before: the 3rd less 6 days is a day late in the previous month.
 */
const daysBefore = (days: number) => (now: Date) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - days);

/**
 * Each start reaches back just far enough for its labels. WEEKLY starts 6 days ago, so that with
 * today each weekday occurs once; getDay gives 0 for Sunday, which (0 + 6) % 7 moves to the last
 * place.
 */
const BUCKETS: Record<string, Buckets> = {
  DAILY: {
    labels: Array.from({ length: 12 }, (_, at) => `${at * 2}:00`),
    from: daysBefore(0),
    // Two hours share a place: 13:45 gives floor(13 / 2) = 6, the label "12:00".
    placeOf: moment => Math.floor(moment.getHours() / 2),
  },
  WEEKLY: { labels: WEEKDAYS, from: daysBefore(6), placeOf: moment => (moment.getDay() + 6) % 7 },
  MONTHLY: {
    labels: ['Week 1', 'Week 2', 'Week 3', 'Week 4'],
    from: daysBefore(27),
    // Weeks are counted from the first of the month: the 8th gives place 1. The 29th to the 31st
    // would give 4, beyond the four labels, so they join the last week.
    placeOf: moment => Math.min(3, Math.floor((moment.getDate() - 1) / 7)),
  },
};
const YEAR: Buckets = {
  labels: SHORT_MONTHS,
  // Starting on the first day, eleven months back, makes twelve calendar months with this one.
  // Each month number occurs once, so placeOf cannot mix the same month of two years.
  from: now => new Date(now.getFullYear(), now.getMonth() - 11, 1),
  placeOf: moment => moment.getMonth(),
};

const truthy = (record: object, ...names: string[]) =>
  names.map(name => (record as Fields)[name]).find(Boolean);

/** The series counted here, from appointments and what billing knows of the money. */
export function countChartSeries(
  appointments: readonly object[],
  billing: Fields,
  period: unknown,
  now = timeNow(),
): AnalyticsChartSeries {
  // YEARLY has no entry in BUCKETS and arrives at YEAR this way, as does any word that is not
  // known. appointmentsOf chooses in the same way, so the days fetched match the days counted.
  const { labels, from, placeOf } = BUCKETS[upperPeriod(period)] ?? YEAR;
  const start = from(now);
  const counts = labels.map(() => 0);
  for (const appointment of appointments) {
    const time = truthy(appointment, 'date', 'appointmentDate', 'scheduledDate', 'createdAt');
    const moment = parseMoment(time as DateValue);
    // Appointments still to come are left out, even those later today, and so are those without a
    // readable time.
    if (moment && moment >= start && moment <= now) counts[placeOf(moment)]! += 1;
  }
  const { breakdown } = billing;
  if (Array.isArray(breakdown)) {
    // The breakdown is matched by position alone: its first entry belongs to the first label.
    // Missing entries give 0, and those beyond the labels are ignored.
    const amounts = labels.map((_, at) =>
      isRecord(breakdown[at]) ? truthy(breakdown[at], 'amount', 'revenue', 'total') : 0,
    );
    return normalizeChartSeries(amounts, counts, labels, period);
  }
  const total = toAnalyticsNumber(truthy(billing, 'totalRevenue', 'revenue', 'total'));
  // With no appointments the sum is 0, and dividing 0 by 0 would put NaN into the chart; 1 keeps
  // each share at 0.
  const all = counts.reduce((sum, count) => sum + count, 0) || 1;
  // Without a breakdown the total is shared out by appointments: 1000 over counts of 1, 2 and 1
  // gives 250, 500 and 250. Each share is rounded by itself, so 100 over three equal counts adds
  // up to 99.
  return normalizeChartSeries(
    counts.map(count => Math.round((total * count) / all)),
    counts,
    labels,
    period,
  );
}

/** The appointments of a period; a part of them would pass for everything. */
async function appointmentsOf(period: unknown, signal?: AbortSignal): Promise<Appointment[]> {
  const { from } = BUCKETS[upperPeriod(period)] ?? YEAR;
  const days = { startDate: toIsoDay(from(timeNow())), endDate: today() };
  const { rows, complete } = await readAllPages<Appointment>(
    (page, limit) => appointmentsService.getAllList({ ...days, page, limit }, signal),
    { keys: ['rows'], limit: 500, maxPages: 20 },
  );
  if (!complete) throw new Error('There are too many appointments to count them on this device.');
  return rows;
}

/**
 * Counts the series from what other parts of the server know. Fails without the appointments: a chart of zeros
 * would say that nobody came.
 */
export async function buildChartSeries(
  period: unknown,
  signal?: AbortSignal,
  { withRevenue = true } = {},
): Promise<AnalyticsChartSeries> {
  const scope = { ...getFacilityScope(), period: upperPeriod(period) };
  // Both run at once, and allSettled keeps a failed billing call from discarding the appointments.
  // Without revenue the second entry is undefined, which settles as fulfilled and is later read as
  // not known.
  const [appointments, billing] = await Promise.allSettled([
    appointmentsOf(period, signal),
    withRevenue ? apiClient.get('/invoicing/dashboard-stats', scope, { signal }) : undefined,
  ]);
  if (appointments.status === 'rejected') throw appointments.reason;
  const body = billing.status === 'fulfilled' ? bodyOf(billing.value) : undefined;
  // A body marked `_notCached` counts as no answer, so its figures never reach the chart.
  const isKnown = isRecord(body) && !body._notCached;
  const series = countChartSeries(appointments.value, isKnown ? body : {}, period);
  // Counting over an empty record gives zeros for the revenue; they are replaced by an empty list,
  // because a 0 would claim that nothing was earned.
  return isKnown ? series : { ...series, revenue: [] };
}
