import { type Fields, isRecord } from '#core/kit/answers';
import { getFacilityName } from '#core/session/sessionStore';
import { pdfOfHtml } from '#ui/files/pdf';
import { saveFile } from '#ui/files/saveFile';
import { dashboardAnalyticsService } from '../services/dashboardAnalyticsService';
import { reportsApi } from '../services/reportsApi';
import { settledValue } from '../shared/reportFormats';
import { briefingHtml, MARGIN } from './briefingDocument';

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
  const landscape = orientation === 'landscape';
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
    { facility: getFacilityName() ?? '', ...days, landscape },
  );
  const content = await pdfOfHtml(html, { title: 'Executive briefing', landscape, margin: MARGIN });
  return saveFile({ name: `${stem || 'executive-briefing'}.pdf`, content });
}
