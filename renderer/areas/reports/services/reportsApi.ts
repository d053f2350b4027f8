import { apiClient, type GetOptions } from '#core/http/apiClient';
import { filledFields } from '#core/kit/answers';
import { getFacilityId } from '#core/session/facilityContext';

export interface ReportQuery {
  /** The page's own facility when left out. */
  facilityId?: string;
  /** First and last day of the period, "YYYY-MM-DD". */
  from?: string;
  to?: string;
  period?: string;
  limit?: number;
}

type Asked = 'period' | 'facility' | 'days' | 'nothing';

/** What a report is asked with. Its figures are the server's: nothing of this device is counted among them. */
export const reportQueryParams = ({ facilityId, from, to, period }: ReportQuery = {}) => ({
  _noMerge: true,
  ...filledFields({ facilityId: facilityId || getFacilityId(), from, to, period }),
});

interface Rules {
  /** "facility": figures of now, whatever period is chosen. "days": the department reports know no other field. */
  asks?: Asked;
  limited?: boolean;
  options?: GetOptions;
}

const getter =
  (path: string, { asks = 'period', limited, options }: Rules = {}) =>
  (query: ReportQuery = {}): Promise<unknown> => {
    const { facilityId, from, to, limit } = query;
    const sent = {
      period: reportQueryParams(query),
      facility: reportQueryParams({ facilityId }),
      days: filledFields({ from, to }),
      nothing: undefined,
    }[asks];
    return apiClient.get(path, limited ? { ...sent, ...filledFields({ limit }) } : sent, options);
  };

const now: Rules = { asks: 'facility' };

/** The figures behind Reports & Analytics. Each answers as its server does; the sections read what they show. */
export const reportsApi = {
  getBedOccupancyTrend: getter('/reports/bed-occupancy/trend'),
  getWardOccupancyPeriod: getter('/reports/ward-occupancy/period'),
  getEdWaitTimes: getter('/reports/ed-wait-times'),
  getTheatreUtilisation: getter('/reports/theatre-utilisation'),
  getNeedsAttention: getter('/reports/needs-attention', now),
  getRevenueMix: getter('/reports/revenue-mix'),
  getReportSummary: getter('/reports/summary'),
  getBriefing: getter('/reports/briefing'),
  getAdmissionsVsDischarges: getter('/reports/admissions-vs-discharges'),
  getEncountersByType: getter('/reports/encounters-by-type'),
  getTopDiagnoses: getter('/reports/top-diagnoses', { limited: true }),
  getTopProcedures: getter('/reports/top-procedures', { limited: true }),
  getCriticalTrend: getter('/reports/critical-trend'),
  getImagingTurnaround: getter('/reports/imaging-turnaround'),
  getTransferSummary: getter('/reports/transfer-summary'),
  getEdFlowStats: getter('/reports/ed-flow-stats'),
  getStaffingLoad: getter('/reports/staffing-load', now),
  getDoctorCaseload: getter('/reports/doctor-caseload', { ...now, limited: true }),
  getDischargeQueue: getter('/reports/discharge-queue', now),
  getRosterCoverage: getter('/reports/roster-coverage'),
  getWardHeatmap: getter('/reports/ward-heatmap'),
  getLabTurnaround: getter('/reports/lab-turnaround'),
  getDepartmentReports: getter('/department-reports', { asks: 'days' }),
  getDepartmentSurveillanceReport: getter('/department-reports/surveillance', { asks: 'days' }),
  getFhirDirectory: getter('/department-reports/fhir/directory', {
    asks: 'nothing',
    options: { noOffline: true },
  }),
};
