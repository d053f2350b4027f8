/*
 * Reads the figures and lists that dashboards show, and sends on a few changes to patient lists,
 * alerts and appointments. Most reads go through readOfFacility or readAsSent; the answer is then
 * either passed on after expectKnown or shaped into typed figures and rows. Routes differ in how
 * they take the period, so many getters convert it just before they ask. Two reads have something
 * to fall back on: the census tries three addresses in turn, and the charts are counted here when
 * the server sends no series. Nothing is remembered between calls, and the caller's abort signal
 * is handed down with each read.
 */
import {
  type Appointment,
  appointmentsService,
  type whileAsShown,
} from '#areas/frontdesk/services/appointmentsService';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { apiClient, getBrowserTz } from '#core/http/apiClient';
import {
  asNumber,
  asText,
  expectKnown,
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  type Page,
  recordOf,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { type AnalyticsChartSeries, buildChartSeries, readChartSeries } from './analyticsCharts';
import { bodyOf, figuresOf, lowerPeriod, upperPeriod } from './analyticsReading';
import { getBedStats } from './bedStats';

export type { AnalyticsChartSeries } from './analyticsCharts';
export { ANALYTICS_PERIODS, type AnalyticsPeriod } from './analyticsReading';
export type { BedStats } from './bedStats';

/** How an appointment stood on the screen, from `whileAsShown`: the patient may have come meanwhile. */
type AsShown = ReturnType<typeof whileAsShown>;

/**
 * The converted period stands after the spread, so it replaces the caller's own. The time zone
 * stands before it, so a `tz` in the query wins over the browser's.
 */
const inPeriod = (query: ReadQuery) => ({
  tz: getBrowserTz(),
  ...query,
  period: upperPeriod(query.period),
});

/**
 * How many patients are in the hospital. Where the census fails, the overview or the summary know most of it,
 * though each in a shape of its own.
 */
async function getCensusData(query: ReadQuery = {}, signal?: AbortSignal): Promise<Fields> {
  // Asked from first to last until one answers. Only the census gets a converted period; the other
  // two get the query as it came.
  const sources: [address: string, query: ReadQuery][] = [
    ['/dashboard/hospital-census', { ...query, period: upperPeriod(query.period) }],
    ['/dashboard/facility/overview', query],
    ['/dashboard/analytics/summary', query],
  ];
  let failure: unknown;
  for (const [address, asked] of sources) {
    try {
      // Awaited inside the try, so that a failed request, or an answer that expectRecord rejects,
      // leads on to the next source instead of ending the call.
      return expectRecord(await readOfFacility(address, asked, { signal }));
    } catch (error) {
      // A caller who has given up wants no substitute: without this the loop would go on to the
      // remaining addresses with an aborted signal.
      if (signal?.aborted) throw error;
      failure = error;
    }
  }
  // Reached only when all three sources have failed, since a success returns from inside the loop.
  // The caller sees the error of the last one, the summary.
  throw failure;
}

/**
 * Each key is a figure of the result, and its list holds the names under which an answer may carry
 * it. AnalyticsSummary takes its keys from here, so a figure added here is in the type as well.
 */
const SUMMARY = {
  totalPatients: ['totalPatients', 'patients', 'patientCount'],
  appointmentsToday: ['appointmentsToday', 'appointments', 'totalAppointments', 'appointmentCount'],
  occupancyRate: ['occupancyRate', 'occupancy', 'occupancy_rate'],
  revenueSummary: ['revenueSummary', 'revenue', 'totalRevenue'],
} as const;

/**
 * The same kind of table for the quick overview. The results are named differently from those of
 * SUMMARY: `patients` here is `totalPatients` there, so the two tables can't be swapped.
 */
const OVERVIEW = {
  patients: ['patients', 'totalPatients', 'patientCount'],
  appointments: ['appointments', 'totalAppointments', 'appointmentCount'],
  medications: ['medications', 'totalMedications', 'medicationCount'],
  revenue: ['revenue', 'totalRevenue'],
  patientsPercent: ['patientsPercent', 'patientsTrend', 'patients_percent'],
  appointmentsPercent: ['appointmentsPercent', 'appointmentsTrend', 'appointments_percent'],
  medicationsPercent: ['medicationsPercent', 'medicationsTrend', 'medications_percent'],
  revenuePercent: ['revenuePercent', 'revenueTrend', 'revenue_percent'],
} as const;

export type AnalyticsSummary = Record<keyof typeof SUMMARY, number> & {
  /** The server's own words on the figures. */
  aiNarrative: string | null;
};
export type QuickOverview = Record<keyof typeof OVERVIEW, number>;

/**
 * One ward, whichever names the server used for its fields. A 0 in `occupied` or `total` can also
 * mean that no figure came, so it does not prove an empty ward.
 */
export interface WardAnalyticsRow {
  id: string;
  name: string;
  occupied: number;
  total: number;
  color?: string;
}

/**
 * For example `{ wardName: 'East', occupiedBeds: 5, capacity: 8 }` becomes East with 5 of 8. A
 * ward without a name is called 'Ward', and an empty colour becomes undefined.
 */
const wardRow = (ward: Fields): WardAnalyticsRow => ({
  id: idOf(ward),
  name: asText(firstOf(ward.name, ward.wardName)) || 'Ward',
  occupied: asNumber(firstOf(ward.occupiedBeds, ward.occupied)) ?? 0,
  total: asNumber(firstOf(ward.totalBeds, ward.capacity, ward.total)) ?? 0,
  color: asText(ward.color) || undefined,
});

/** These take the period in small letters and nothing else of the caller's. */
const analytics = async (name: string, { period }: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
  expectKnown(
    await readOfFacility(`/dashboard/analytics/${name}`, { period: lowerPeriod(period) }, { signal }),
  );

/**
 * Makes a getter for one address that sends the query unchanged. Where a route needs its period
 * converted, the getter is made and called on the spot with a query already prepared, as in
 * getPatientOverview.
 */
const read =
  (address: string) =>
  async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectKnown(await readOfFacility(address, query, { signal }));

/**
 * Makes a getter for what belongs to one user: `ofUser('stats')` called with 'u1' asks for
 * `/dashboard/stats/user/u1`.
 */
const ofUser =
  (what: string) =>
  async (userId: string, signal?: AbortSignal): Promise<unknown> =>
    expectKnown(await apiClient.get(`/dashboard/${what}/user${path`/${userId}`}`, undefined, { signal }));

/**
 * `alertStep('read')('a1')` patches `/dashboard/alerts/a1/read` with an empty body: the step is
 * told by the address alone.
 */
const alertStep = (name: string) => (id: string) =>
  apiClient.patch(`${path`/dashboard/alerts/${id}`}/${name}`, {}, { collection: 'alerts', itemId: id });

/** The server's series, or one counted here where it has none. */
async function getAnalyticsCharts(
  query: ReadQuery = {},
  signal?: AbortSignal,
  /** The hospital's revenue is told only to those who work with money. */
  also: { withRevenue?: boolean } = {},
): Promise<AnalyticsChartSeries> {
  // A failure leaves `sent` undefined instead of rejecting, so that the series can still be
  // counted below. An abort is thrown on, as nobody waits for that count any more.
  const sent = await analytics('charts', query, signal).catch(error => {
    if (signal?.aborted) throw error;
  });
  // Null or undefined from readChartSeries means that there is no series to use. `also` plays a
  // part only in the series counted here.
  return readChartSeries(sent, query.period) ?? buildChartSeries(query.period, signal, also);
}

/** Who is in the hospital now. */
export interface ActivePatients extends Page<Fields> {
  /** What the server had to leave out, where it says so. */
  degraded?: Fields;
}

/** Figures and lists of the whole facility for dashboards. Where there is no copy offline, reads fail. */
export const dashboardAnalyticsService = {
  getFacilityOverview: read('/dashboard/facility/overview'),
  getStatistics: read('/dashboard/statistics'),
  // The signal is the first argument here, as there is no query, unlike in the getters that `read`
  // makes.
  getTodaySchedule: async (signal?: AbortSignal): Promise<unknown> =>
    expectKnown(await apiClient.get('/dashboard/schedule/today', undefined, { signal })),
  searchPatients: read('/dashboard/patients/search'),
  getAnalyticsSummary: async (query?: ReadQuery, signal?: AbortSignal): Promise<AnalyticsSummary> => {
    const answer = await analytics('summary', query, signal);
    const body = bodyOf(answer);
    // A body that is no record and an empty text both give null, so a screen has to test for one
    // thing only.
    const aiNarrative = isRecord(body) ? asText(body.aiNarrative) || null : null;
    return { ...figuresOf(answer, SUMMARY), aiNarrative };
  },
  getAnalyticsCharts,
  getQuickOverview: async (query?: ReadQuery, signal?: AbortSignal): Promise<QuickOverview> =>
    figuresOf(await analytics('quick-overview', query, signal), OVERVIEW),
  getPatientOverview: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    read('/dashboard/analytics/patient-overview')({ ...query, period: upperPeriod(query.period) }, signal),
  getDashboardWardAnalytics: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectKnown(
      await readAsSent('/dashboard/analytics/wards', { ...query, period: upperPeriod(query.period) }, signal),
    ),
  // This route gets its period through lowerPeriod, the one for ward figures above through
  // upperPeriod, so the two calls can't share one prepared query.
  getDashboardWardAnalyticsBreakdown: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectKnown(
      await readAsSent(
        '/dashboard/analytics/wards/breakdown',
        { ...query, period: lowerPeriod(query.period) },
        signal,
      ),
    ),
  // Built from the wards of bed management and not from an analytics route, which is why there is
  // no period to give.
  getWardAnalytics: async (signal?: AbortSignal): Promise<WardAnalyticsRow[]> =>
    expectList(await bedManagementService.getWards({}, signal), 'wards').map(ward => wardRow(ward as Fields)),
  // Asks the census alone and fails with it, whereas getCensusData begins at the same address and
  // goes on to two others.
  getHospitalCensus: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    read('/dashboard/hospital-census')({ ...query, period: upperPeriod(query.period) }, signal),

  createPatientList: (body: object): Promise<unknown> =>
    apiClient.post('/dashboard/patient-lists', body, { collection: 'patient-lists' }),
  getUserPatientLists: ofUser('patient-lists'),
  createAlert: (body: object): Promise<unknown> =>
    apiClient.post('/dashboard/alerts', body, { collection: 'alerts' }),
  getUserAlerts: async (userId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await ofUser('alerts')(userId, signal), 'alerts'),
  markAlertRead: alertStep('read'),
  acknowledgeAlert: alertStep('acknowledge'),
  getUserStats: ofUser('stats'),
  // `asShown` is the third argument of cancel but the second of delete, so the empty object here
  // must keep its place.
  cancelAppointment: (id: string, asShown?: AsShown) => appointmentsService.cancel(id, {}, asShown),
  deleteAppointment: (id: string, asShown?: AsShown) => appointmentsService.delete(id, asShown),
  getHospitalSummary: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readOfFacility('/dashboard/hospital-summary', inPeriod(query), { signal })),
  getActivePatients: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<ActivePatients> => {
    const answer = await readAsSent('/dashboard/patients/active', inPeriod(query), signal);
    // The note may lie in the record that recordOf finds or at the top of the answer. The first
    // that is itself a record is taken; a bare `true` or a text is passed over.
    const degraded = [recordOf(answer)?.degraded, isRecord(answer) && answer.degraded].find(isRecord);
    // Spreading undefined adds nothing, so without a note the key is absent from the page.
    return { ...expectPage(answer, 'patients'), ...(degraded && { degraded }) };
  },
  // The period goes out as the caller wrote it, unlike in inPeriod; only the time zone is filled
  // in, and a `tz` in the query replaces it.
  getActivityFeed: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await readAsSent('/dashboard/activity-feed', { tz: getBrowserTz(), ...query }, signal),
      'activities',
      'events',
    ),
  getCensusData,
  getBedStats,
  /** The first appointments that the server lists. */
  getRecentAppointments: async (
    limit = 10,
    query: ReadQuery = {},
    signal?: AbortSignal,
  ): Promise<Appointment[]> => {
    // The query is spread last, so a `limit` or `page` in it overrides the argument and the first
    // page.
    return (await appointmentsService.getAll({ limit, page: 1, ...query }, signal)).rows;
  },
};
