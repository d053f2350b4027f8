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

/** The record of an answer; a bare list gets the name under which the others hold it. Without a copy there is none. */
function recordOf(result: PromiseSettledResult<unknown>, list: string): Fields | undefined {
  const answer = result.status === 'fulfilled' ? result.value : undefined;
  if (isRecord(answer) && answer._notCached) return undefined;
  const value = settledValue(result);
  if (Array.isArray(value)) return { [list]: value };
  return isRecord(value) ? value : undefined;
}

const isCopy = (result: PromiseSettledResult<unknown>): boolean =>
  result.status === 'fulfilled' && isRecord(result.value) && result.value._offlineCache === true;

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
      summary: recordOf(summary, 'items'),
      census: recordOf(census, 'items'),
      revenue: recordOf(revenue, 'buckets'),
      caseload: recordOf(caseload, 'doctors'),
    },
    {
      facility: getFacilityName() ?? '',
      ...days,
      landscape,
      isCopy: [summary, census, revenue, caseload].some(isCopy),
    },
  );
  const content = await pdfOfHtml(html, { title: 'Executive briefing', landscape, margin: MARGIN });
  return saveFile({ name: `${stem || 'executive-briefing'}.pdf`, content });
}
