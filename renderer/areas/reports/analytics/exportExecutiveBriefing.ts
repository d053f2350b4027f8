import { type Fields, isRecord } from '#core/kit/answers';
import { getFacilityName } from '#core/session/sessionStore';
import { savePdf, withHtml } from '#ui/files/pdf';
import { dashboardAnalyticsService } from '../services/dashboardAnalyticsService';
import { reportsApi } from '../services/reportsApi';
import { settledValue } from '../shared/reportFormats';
import { briefingHtml } from './briefingDocument';

interface BriefingOptions {
  from?: string;
  to?: string;
  orientation?: 'portrait' | 'landscape';
}

const recordOf = (result: PromiseSettledResult<unknown>): Fields | undefined => {
  const value = settledValue(result);
  return isRecord(value) && !Array.isArray(value) ? value : undefined;
};

/** Asks for the figures of the period and saves them as a paper; false when the person closed the dialog. */
export async function exportExecutiveBriefing(
  stem: string,
  { from, to, orientation }: BriefingOptions = {},
): Promise<boolean> {
  const days = from && to ? { from, to } : {};
  const [summary, census, revenue, caseload] = await Promise.allSettled([
    reportsApi.getReportSummary(days),
    dashboardAnalyticsService.getHospitalCensus(),
    reportsApi.getRevenueMix(days),
    reportsApi.getDoctorCaseload(),
  ]);
  const html = briefingHtml(
    {
      ...{ summary: recordOf(summary), census: recordOf(census) },
      ...{ revenue: recordOf(revenue), caseload: recordOf(caseload) },
    },
    { facility: getFacilityName() ?? '', ...days },
  );
  const landscape = orientation === 'landscape';
  const name = `${stem || 'executive-briefing'}.pdf`;
  return withHtml(html, { landscape }, element =>
    savePdf(name, element, { title: 'Executive briefing', landscape }),
  );
}
