import { useRef } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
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

/** An answer, or why there is none; a failed refresh keeps the one before it. */
export interface Part {
  answer?: unknown;
  failed?: boolean;
}

const CALLS = [
  'summary',
  'risk',
  'insights',
  'forecast',
  'anomalies',
  'beds',
  'staffing',
  'ncd',
  'trend',
] as const;
export type PredictivePart = (typeof CALLS)[number];
type Parts = Record<PredictivePart, Part>;

export function trendQuery({ country, region, district, programme, indicator }: PredictiveFilters) {
  return {
    programCode: programme || 'OPD',
    indicatorCode: indicator || 'OPD_VISITS',
    geographyLevel: district ? 'district' : region ? 'region' : 'country',
    geographyCode: district || region || country,
  };
}

function requests(filters: PredictiveFilters, signal: AbortSignal): Record<PredictivePart, Promise<unknown>> {
  const { date, region, district, riskPeriod } = filters;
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
 * All forecasts of one area and time. They come together, so that no card speaks of another area than its neighbour, and
 * each of them may fail by itself.
 */
export function usePredictive(filters: PredictiveFilters) {
  const choice = Object.values(filters);
  const before = useRef<{ of: string; parts: Parts }>(undefined);
  return useLoaded({
    choice,
    load: async signal => {
      const asked = requests(filters, signal);
      const of = JSON.stringify(choice);
      const former = before.current?.of === of ? before.current.parts : undefined;
      const parts = Object.fromEntries(
        await Promise.all(
          CALLS.map(
            async (name): Promise<[PredictivePart, Part]> => [
              name,
              await asked[name].then(
                answer => ({ answer }),
                () => ({ answer: former?.[name].answer, failed: true }),
              ),
            ],
          ),
        ),
      ) as Parts;
      before.current = { of, parts };
      return parts;
    },
  });
}

/** What would happen if: asked again by itself when another case is chosen. */
export const useScenario = (filters: PredictiveFilters, scenario: string) =>
  useLoaded({
    choice: [...Object.values(filters), scenario],
    load: signal =>
      surveillanceApiClient.getTrendsScenarios(
        { ...trendQuery(filters), mode: scenarioMode(scenario) },
        { signal },
      ),
  });
