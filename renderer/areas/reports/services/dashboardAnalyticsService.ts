import { type Appointment, appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { getBrowserTz } from '#core/http/apiClient';
import { asText, expectList } from '#core/kit/answers';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { expectAnswer, getBedStats } from './bedStats';

export type { BedStats } from './bedStats';

export const ANALYTICS_PERIODS = ['daily', 'weekly', 'monthly', 'yearly'] as const;
export type AnalyticsPeriod = (typeof ANALYTICS_PERIODS)[number];

/** "DAILY"; people and older screens also say "annually". */
const upperPeriod = (period: unknown): string => {
  const word = asText(period).toUpperCase() || 'DAILY';
  return word === 'ANNUALLY' ? 'YEARLY' : word;
};

const inPeriod = (query: ReadQuery) => ({
  tz: getBrowserTz(),
  ...query,
  period: upperPeriod(query.period),
});

/**
 * How many patients are in the hospital. Where the census fails, the overview or the summary know most of it,
 * though each in a shape of its own.
 */
async function getCensusData(query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> {
  const sources: [address: string, query: ReadQuery][] = [
    ['/dashboard/hospital-census', { ...query, period: upperPeriod(query.period) }],
    ['/dashboard/facility/overview', query],
    ['/dashboard/analytics/summary', query],
  ];
  let failure: unknown;
  for (const [address, asked] of sources) {
    try {
      return expectAnswer(await readOfFacility(address, asked, { signal }));
    } catch (error) {
      if (signal?.aborted) throw error;
      failure = error;
    }
  }
  throw failure;
}

/** Figures and lists of the whole facility for dashboards. Where there is no copy offline, reads fail. */
export const dashboardAnalyticsService = {
  getHospitalSummary: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectAnswer(await readOfFacility('/dashboard/hospital-summary', inPeriod(query), { signal })),
  getActivePatients: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectAnswer(await readAsSent('/dashboard/patients/active', inPeriod(query), signal)),
  getActivityFeed: async (query: ReadQuery = {}, signal?: AbortSignal): Promise<unknown> =>
    expectAnswer(await readAsSent('/dashboard/activity-feed', { tz: getBrowserTz(), ...query }, signal)),
  getCensusData,
  getBedStats,
  /** The first appointments that the server lists. */
  getRecentAppointments: async (
    limit = 10,
    query: ReadQuery = {},
    signal?: AbortSignal,
  ): Promise<Appointment[]> => {
    const answer = await appointmentsService.getAll({ limit, page: 1, ...query }, signal);
    return expectList<Appointment>(expectAnswer(answer), 'appointments');
  },
};
