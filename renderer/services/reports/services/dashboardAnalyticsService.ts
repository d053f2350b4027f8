/*
 * Reads the figures and lists that dashboards show. A call completes the query with defaults,
 * sends it through the facility reads or the appointments service, and passes the answer through
 * `expectAnswer`. Summary, active patients and activity feed come back as `unknown`, so callers
 * have to check their shape themselves.
 */
import { type Appointment, appointmentsService } from '#clinical/frontdesk/services/appointmentsService';
import { getBrowserTz } from '#core/http/apiClient';
import { asText, expectList } from '#core/kit/answers';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { expectAnswer, getBedStats } from './bedStats';

export type { BedStats } from './bedStats';

export const ANALYTICS_PERIODS = ['daily', 'weekly', 'monthly', 'yearly'] as const;
export type AnalyticsPeriod = (typeof ANALYTICS_PERIODS)[number];

/** "DAILY"; people and older screens also say "annually". */
const upperPeriod = (period: unknown): string => {
  // An empty text becomes DAILY and "weekly" becomes WEEKLY; "annually" is the one word that is
  // translated.
  const word = asText(period).toUpperCase() || 'DAILY';
  return word === 'ANNUALLY' ? 'YEARLY' : word;
};

/**
 * The order of the spread matters: a `tz` in the query replaces the browser's, while the period
 * comes last, so that its upper-case form replaces the one in the query.
 */
const inPeriod = (query: ReadQuery) => ({
  tz: getBrowserTz(),
  ...query,
  period: upperPeriod(query.period),
});

/** Figures and lists of the whole facility for dashboards. Where there is no copy offline, reads fail. */
export const dashboardAnalyticsService = {
  getHospitalSummary: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectAnswer(await readOfFacility('/dashboard/hospital-summary', inPeriod(query), { signal })),
  getActivePatients: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectAnswer(await readAsSent('/dashboard/patients/active', inPeriod(query), signal)),
  getActivityFeed: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectAnswer(await readAsSent('/dashboard/activity-feed', { tz: getBrowserTz(), ...query }, signal)),
  getBedStats,
  /** The first appointments that the server lists. */
  getRecentAppointments: async (
    limit = 10,
    query: ReadQuery = {},
    signal?: AbortSignal,
  ): Promise<Appointment[]> => {
    // The query is spread last, so a `limit` or `page` in it wins over the values given here.
    const answer = await appointmentsService.getAll({ limit, page: 1, ...query }, signal);
    return expectList<Appointment>(expectAnswer(answer), 'appointments');
  },
};
