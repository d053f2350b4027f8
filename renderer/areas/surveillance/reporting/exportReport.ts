/*
 * Turns a report, or the log of reports, into a file on the user's computer. A PDF is drawn here
 * from the report's CSV where there is one; otherwise the server is asked for a file, which comes
 * either as content to save or as an address to open. The server's answers vary in how deeply they
 * wrap their content, so the readers here try one place after another.
 */
import { settings } from '#core/config/settings';
import { bytesOfBase64 } from '#core/files/dataUrl';
import { asText, firstOf, inside, isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import { download } from '#ui/files/saveFile';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { parseCsvText } from './pdf/csvText';
import { buildReportPdf, pdfFileName } from './pdf/reportPdf';
import { savePdfBytes } from './pdf/savePdfBytes';

/** What a report is called on its PDF. */
export interface ReportHeading {
  name: string;
  period?: string;
  date?: string;
}

/** The report's table as text, and empty where it has none. */
export async function reportCsv(reportId: string, signal?: AbortSignal): Promise<string> {
  const answer = await surveillanceApiClient.exportReport(reportId, { format: 'csv' }, { signal });
  // The text may lie in `data`, one level deeper, or be the answer itself. The first that isn't
  // empty wins.
  return asText(inside(answer).data) || asText(inside(inside(answer).data).data) || asText(answer);
}

/** Draws the report's table as a PDF. False where it has none: the server may have a PDF of its own. */
async function savePdf(reportId: string, { name, period, date }: ReportHeading): Promise<boolean> {
  const [header, ...rows] = parseCsvText(await reportCsv(reportId));
  if (!header) return false;
  // Parts the heading lacks become undefined or empty and are filtered out next, so only the row
  // count is certain to be printed.
  const subtitles = [period && `Period: ${period}`, date && `Generated: ${date}`, `Rows: ${rows.length}`];
  const lines = subtitles.filter((line): line is string => Boolean(line));
  await savePdfBytes(buildReportPdf(name || 'Surveillance Report', lines, header, rows), pdfFileName(name));
  return true;
}

/** Opens only what the web protects, or what the surveillance server itself holds. */
function openFile(address: string): void {
  const url = URL.parse(address, settings.surveillanceApiBaseUrl);
  // A relative address is resolved against the server's base. Plain http passes only at that
  // server's own origin; an address that can't be parsed is null and is refused.
  const isSafe =
    url?.protocol === 'https:' || url?.origin === new URL(settings.surveillanceApiBaseUrl).origin;
  if (!url || !isSafe) throw new Error('The server named a file at an unsafe address.');
  window.open(url.href, '_blank', 'noopener,noreferrer');
}

const KINDS = {
  pdf: { ending: '.pdf', type: 'application/pdf' },
  excel: { ending: '.xls', type: 'application/vnd.ms-excel' },
};
export type ReportFormat = keyof typeof KINDS;

/** Saves a report as a file of one of the two kinds. */
export async function exportReportFile(
  reportId: string,
  format: ReportFormat,
  heading: ReportHeading = { name: 'Surveillance Report' },
): Promise<void> {
  // Drawing comes first for a PDF, and the server's own file is requested only when there is no
  // table. If fetching the CSV fails, the error ends the export. An empty id ends it without a
  // request.
  if (!reportId || (format === 'pdf' && (await savePdf(reportId, heading)))) return;
  const answer = inside(await surveillanceApiClient.exportReport(reportId, { format }));
  const file = isRecord(answer.data) ? answer.data : answer;
  const address = asText(firstOf(file.url, file.downloadUrl));
  const data = asText(file.data);
  // Content wins over an address when both are given.
  if (!data) {
    if (!address) throw new Error('The server has no such file of this report.');
    return openFile(address);
  }
  const { ending, type: usual } = KINDS[format];
  const name = asText(file.filename) || `report_${reportId}${ending}`;
  const type = asText(file.contentType) || usual;
  // Text is saved as text; base64 must be decoded first, or the file would hold its encoded
  // letters.
  if (file.encoding !== 'base64') return download(new Blob([forSpreadsheets(data)], { type }), name);
  if (type.includes('pdf')) return savePdfBytes(bytesOfBase64(data), name);
  download(new Blob([bytesOfBase64(data)], { type }), name);
}

/**
 * 30 days × 86,400,000 ms.
 */
const MONTH_MS = 2_592_000_000;

/** Saves the list of all reports of the last 30 days. */
export async function exportReportLog(category: string): Promise<void> {
  const now = timeNow().getTime();
  // "All" is the page's word for no filter, so it isn't sent as a category.
  const query = {
    from: new Date(now - MONTH_MS).toISOString(),
    to: new Date(now).toISOString(),
    ...(category !== 'All' && { category }),
  };
  const answer = await surveillanceApiClient.adhocQueryExport(query);
  const { data } = inside(answer);
  // A file name at the top marks the answer itself as the file; otherwise it is looked for in
  // `data`.
  const file = isRecord(answer) && answer.filename ? answer : (data ?? answer);
  const text = asText(inside(file).data) || asText(file);
  if (!text) throw new Error('The server has no such list.');
  const type = asText(inside(file).contentType) || 'text/csv';
  download(new Blob([text], { type }), asText(inside(file).filename) || 'report-log-export.csv');
}
