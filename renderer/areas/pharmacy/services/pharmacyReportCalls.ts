import type { Fields } from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { pharmacy, pharmacyList, pharmacyPage, pharmacyRecord } from './pharmacyCalls';
import type { PharmacyRoute } from './pharmacyRoutes';

/** The parts of the pharmacy's report; the server leaves "financial" out for whom it does not concern. */
export type ReportSectionName = 'safety' | 'service' | 'inventory' | 'financial' | 'clinical';

const figures =
  (route: PharmacyRoute) =>
  (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    pharmacyRecord(route, undefined, query, signal);

/** The pharmacy's figures, and what the signed-in person may do there. */
export const pharmacyReportCalls = {
  /** 404 or 405 where the server has only the single figures below. */
  getDashboardConsolidated: figures('dashboard'),
  getDashboardStats: figures('dashboardStats'),
  getQuickView: figures('quickView'),
  getDispenseDashboard: figures('dispenseDashboard'),
  getStats: figures('stats'),
  getStockInventoryDashboard: figures('stockDashboard'),
  getStockBreakdown: figures('stockBreakdown'),
  getAnalyticsMetrics: figures('analyticsMetrics'),
  getAnalyticsSafety: figures('analyticsSafety'),
  getAnalyticsService: figures('analyticsService'),
  getInterventionStats: figures('interventionStats'),
  getMedicationIssueStats: figures('issueStats'),
  /** One point a day or a month. */
  getRevenueChartData: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('revenueChart', query, signal, 'chart', 'points'),
  getReportSection: (name: ReportSectionName, query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    pharmacyRecord('reportSection', name, query, signal),
  getReportsCdsOutcomes: figures('cdsOutcomes'),
  getMyCapabilities: figures('capabilities'),
  getReportsAuditTrail: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('auditTrail', query, signal, 'events', 'timeline'),
  getReportSchedules: (signal?: AbortSignal) =>
    pharmacyList('reportSchedules', undefined, signal, 'schedules'),
  createReportSchedule: (schedule: Fields) =>
    pharmacy.online('addReportSchedule', [], schedule, { collection: 'report-schedules' }),
  removeReportSchedule: (id: string) =>
    pharmacy.online('removeReportSchedule', [id], undefined, { collection: 'report-schedules' }),
};
