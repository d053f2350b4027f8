/*
 * Saves a loaded report as CSV, XLSX or PDF, and a national form as PDF. CSV and XLSX are made
 * straight from columns and rows, while a PDF is first written as an HTML document and then drawn.
 * Each way ends in a save that answers whether a file was saved, and a failure on the way rejects
 * the promise.
 */
import type { Fields } from '#core/kit/answers';
import { getFacilityName } from '#core/session/facilityContext';
import { toCsv } from '#ui/files/csv';
import { pdfOfHtml } from '#ui/files/pdf';
import { saveFile, saveXlsx } from '#ui/files/saveFile';
import type { ReportColumn, ReportRange } from '../services/reportCatalogue';
import { governmentFormPaper, isWide, reportPaper } from './reportPaper';
import { exportValue, recordCount, reportFileName, sheetValue } from './reportValues';

export interface ReportToSave {
  title: string;
  columns: readonly ReportColumn[];
  /** All that were loaded, whatever is searched. */
  rows: readonly Fields[];
  dateRange: ReportRange;
}

/**
 * Asked anew at each export, so the paper names the facility of that moment; an empty name falls
 * back too.
 */
const facility = () => getFacilityName() || 'Hospital';

/** Saves where the person chooses; what the host can't save becomes a download. False when they closed the dialog. */
export const saveReportFile = (content: Blob | string, name: string): Promise<boolean> =>
  saveFile({ name, content, orDownload: true });

/**
 * Cells go through exportValue, as on paper, while the workbook below uses sheetValue. Both pass
 * the column's type along, which decides how a value is written.
 */
export async function exportReportCsv({ title, columns, rows, dateRange }: ReportToSave): Promise<boolean> {
  const text = toCsv(
    rows,
    columns.map(({ key, label, type }) => ({ title: label, value: row => exportValue(row[key], type) })),
    { ended: false },
  );
  return saveReportFile(text, reportFileName(title, dateRange, 'csv'));
}

export const exportReportXlsx = ({ title, columns, rows, dateRange }: ReportToSave): Promise<boolean> =>
  saveXlsx(
    reportFileName(title, dateRange, 'xlsx'),
    rows,
    columns.map(({ key, label, type }) => ({ title: label, value: row => sheetValue(row[key], type) })),
    { sheet: 'Report', orDownload: true },
  );

/** The host draws no longer document, and drawn here it would hold the page up for minutes. */
const LONGEST = 2_000_000;

export async function exportReportPdf(report: ReportToSave): Promise<boolean> {
  const html = reportPaper({ ...report, title: report.title || 'Report', facility: facility() });
  // Measured on the finished HTML in characters, so wide rows reach the limit sooner than narrow
  // ones. It has to come before the drawing, which is the slow part.
  if (html.length > LONGEST) {
    const count = recordCount(report.rows.length);
    throw new Error(`${count} are too many for a PDF. Save them as XLSX or CSV, or choose fewer days.`);
  }
  // The same rule by which the paper chose its page size and its rows per page; with another one
  // the pages would not fit the sheet.
  const landscape = isWide(report.columns);
  const content = await pdfOfHtml(html, { title: report.title, landscape, margin: 10 });
  return saveReportFile(content, reportFileName(report.title, report.dateRange, 'pdf'));
}

interface FormToSave {
  title: string;
  pageLabels?: readonly string[];
  pages: readonly unknown[];
  dateRange: ReportRange;
}

export async function exportGovernmentFormPdf({ title, ...form }: FormToSave): Promise<boolean> {
  // No landscape is passed, since the paper of a form is written for portrait.
  const html = governmentFormPaper({ ...form, title: title || 'Report', facility: facility() });
  const content = await pdfOfHtml(html, { title, margin: 10 });
  return saveReportFile(content, reportFileName(`${title || 'report'} gov form`, form.dateRange, 'pdf'));
}
