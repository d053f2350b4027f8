/*
 * Asks for the forecasts of a chosen area and time. The filters become one set of requests, which
 * usePredictive hands to useParts under a name for each part, while useScenario loads a single
 * scenario apart from them. Both list the filter values as their choice and pass on the abort
 * signal they are given.
 */
import { expectAnswer } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useParts } from '../shared/useParts';
import { scenarioMode } from '../vocabulary';

export interface PredictiveFilters {
  country: string | null;
  date: string;
  region: string;
  district: string;
  programme: string;
  indicator: string;
  riskPeriod: string;
}

/**
 * The narrowest area chosen sets both level and code: a district goes before its region, and the
 * region before the country. An empty programme or indicator falls back to outpatient visits.
 */
function trendQuery({ country, region, district, programme, indicator }: PredictiveFilters) {
  return {
    programCode: programme || 'OPD',
    indicatorCode: indicator || 'OPD_VISITS',
    geographyLevel: district ? 'district' : region ? 'region' : 'country',
    geographyCode: district || region || country,
  };
}

function requests(filters: PredictiveFilters, signal: AbortSignal) {
  const { date, region, district, riskPeriod } = filters;
  // Spreading an empty string or null adds nothing, so unset filters leave no key in the query.
  const area = { ...(region && { regionCode: region }), ...(district && { districtCode: district }) };
  const scope = { ...(date && { date }), ...area };
  const trend = trendQuery(filters);
  const [ask, options] = [surveillanceApiClient, { signal }];
  return {
    summary: ask.getPredictiveSummary(scope, options),
    risk: ask.getOutbreakRisk({ ...area, period: riskPeriod }, options),
    insights: ask.getAiInsights({ district: district || 'all', limit: 5 }, options),
    forecast: ask.getTrendsForecast({ ...trend, horizonDays: 30, baselineDays: 60 }, options),
    anomalies: ask.getTrendsAnomalies(trend, options),
    beds: ask.getBedOccupancy({ ...scope, horizonDays: 14 }, options),
    staffing: ask.getStaffingForecast({ ...scope, horizonPeriods: 12 }, options),
    ncd: ask.getNcdForecast({ ...scope, historyDays: 90, horizonDays: 30 }, options),
    trend: ask.getTrendsPredictive({ ...trend, horizonDays: 30 }, options),
  };
}

/**
 * Taken from the keys of requests, so a request added there becomes a part here by itself.
 */
export type PredictivePart = keyof ReturnType<typeof requests>;

/** All forecasts of one area and time. */
export const usePredictive = (filters: PredictiveFilters) =>
  useParts<PredictivePart>({
    choice: Object.values(filters),
    ask: signal => requests(filters, signal),
  });

/** What would happen if: asked again by itself when another case is chosen. */
export const useScenario = (filters: PredictiveFilters, scenario: string) =>
  useLoaded({
    choice: [...Object.values(filters), scenario],
    // The mode goes in beside the same trend query that the forecast uses, which keeps both on the
    // same area and indicator.
    load: async signal =>
      expectAnswer(
        await surveillanceApiClient.getTrendsScenarios(
          { ...trendQuery(filters), mode: scenarioMode(scenario) },
          { signal },
        ),
      ),
  });
