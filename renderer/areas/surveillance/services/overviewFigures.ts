import type { GetOptions } from '#core/http/reads';
import { addDays } from '#core/kit/dates';
import { surveillanceApiClient as client } from './surveillanceApiClient';
import { latestDay } from './surveillanceDays';
import { ownAreaOf, readGeoCodes, readGeoLevel } from './surveillanceScope';
import { readAhead } from './surveillanceTransport';

interface Days {
  from: string;
  to: string;
}
interface AreaScope {
  regionCode?: string;
  districtCode?: string;
}

/** Sections that stay open all day follow what comes in: an outbreak may begin at noon. */
export const FIGURES_EVERY_MS = 300_000;

const DAY_MS = 86_400_000;
/** How many days a trend has, both ends included. */
export const daysIn = ({ from, to }: Days): number =>
  Math.max(1, Math.round((Date.parse(to) - Date.parse(from)) / DAY_MS) + 1);

/** The figures that the overview shows together. */
export const askOverview = (days: Days, scope: AreaScope, options?: GetOptions) => ({
  overview: client.getOverview({ ...days, ...scope }, options),
  activity: client.getPatientActivityChart({ ...days, ...scope }, options),
  trend: client.getBirthsDeathsTrend({ date: days.to, days: daysIn(days), ...scope }, options),
  tabs: client.getFacilityTabs(scope, options),
  census: client.getDailyCensus({ ...days, ...scope }, options),
  coverage: client.getFacilityCoverage({ page: 1, limit: 1, ...scope }, options),
  types: client.getFacilityTypeCounts(scope, options),
});

export const askRisks = (period: string, days: Days, scope: AreaScope, options?: GetOptions) =>
  client.getOutbreakRisk({ ...scope, period, ...days }, options);

export const askNewAlerts = (options?: GetOptions) => client.getAlertCards({ limit: 10 }, options);

/** Everybody begins on the overview: its first figures are on their way while the page is being drawn. */
export function askOverviewAhead(): void {
  const days = { from: addDays(latestDay(), -6), to: latestDay() };
  const { region, district } = ownAreaOf(readGeoLevel(), readGeoCodes());
  const scope = { ...(region && { regionCode: region }), ...(district && { districtCode: district }) };
  readAhead(() => [askOverview(days, scope), askNewAlerts(), askRisks('last_7_days', days, scope)]);
}
