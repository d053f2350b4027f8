import { expectAnswer, type Fields } from '#core/kit/answers';
import { expectFields, expectRows } from '../analytics/analyticsRules';
import { dashboardAnalyticsService } from '../services/dashboardAnalyticsService';
import { type ReportQuery, reportsApi } from '../services/reportsApi';
import type { ReportPeriod } from '../shared/reportPeriod';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';

/** How often what is said to be of now is asked anew. */
export const NOW_EVERY = 60_000;

type Days = Pick<ReportPeriod, 'from' | 'to'>;

/** A record for the days of the page; sections of two tabs that ask for the same share the answer. */
export const useReportFields = (
  name: string,
  getter: (query: ReportQuery) => Promise<unknown>,
  { from, to }: Days,
  every?: number,
) =>
  useAnalyticsSection<Fields>({
    sectionKey: name,
    every,
    dependencies: [from, to],
    loader: () => getter({ from, to }),
    read: expectFields,
  });

export const useReportRows = (
  name: string,
  getter: (query: ReportQuery) => Promise<unknown>,
  { from, to }: Days,
  ...lists: string[]
) =>
  useAnalyticsSection<Fields[]>({
    sectionKey: name,
    dependencies: [from, to],
    loader: () => getter({ from, to }),
    read: expectRows(...lists),
  });

export const useNeedsAttention = () =>
  useAnalyticsSection<Fields[]>({
    sectionKey: 'overview:attention',
    every: NOW_EVERY,
    loader: () => reportsApi.getNeedsAttention(),
    read: expectRows('items'),
  });

/** The units over the period; where the server does not tell that, as they stand now. */
export const useUnits = ({ from, to }: Days) =>
  useAnalyticsSection<unknown>({
    sectionKey: 'capacity:units',
    dependencies: [from, to],
    loader: async () => {
      try {
        return await reportsApi.getWardOccupancyPeriod({ from, to });
      } catch (error) {
        const units = await dashboardAnalyticsService.getWardAnalytics().catch(() => {
          throw error;
        });
        return { data: { __fallback: true, data: units } };
      }
    },
    read: expectAnswer,
  });

export const useRevenueMix = ({ from, to }: Days) =>
  useAnalyticsSection<unknown>({
    sectionKey: 'financial:mix',
    dependencies: [from, to],
    loader: async () => (from && to ? reportsApi.getRevenueMix({ from, to }) : []),
    read: expectAnswer,
  });
