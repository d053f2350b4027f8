import type { Fields } from '#core/kit/answers';
import { getFacilityName } from '#core/session/facilityContext';
import { pdfOfHtml } from '#ui/files/pdf';
import { type FileToSave, saveCsv, saveFile, saveXlsx } from '#ui/files/saveFile';
import type { ReportColumn, ReportRange } from '../services/reportCatalogue';
import { governmentFormPaper, isWide, reportPaper } from './reportPaper';
import { exportValue, reportFileName, sheetValue } from './reportValues';

export interface ReportToSave {
  title: string;
  columns: readonly ReportColumn[];
  /** All that were loaded, whatever is searched. */
  rows: readonly Fields[];
  dateRange: ReportRange;
}

const facility = () => getFacilityName() || 'Hospital';

export const exportReportCsv = ({ title, columns, rows, dateRange }: ReportToSave): Promise<boolean> =>
  saveCsv(
    reportFileName(title, dateRange, 'csv'),
    rows,
    columns.map(({ key, label, type }) => ({ title: label, value: row => exportValue(row[key], type) })),
    { ended: false },
  );

export const exportReportXlsx = ({ title, columns, rows, dateRange }: ReportToSave): Promise<boolean> =>
  saveXlsx(
    reportFileName(title, dateRange, 'xlsx'),
    rows,
    columns.map(({ key, label, type }) => ({ title: label, value: row => sheetValue(row[key], type) })),
    'Report',
  );

/** Where the host can't save it, the page offers it as a download by itself. */
export const saveReportFile = (file: FileToSave): Promise<boolean> => saveFile(file);

export async function exportReportPdf(report: ReportToSave): Promise<boolean> {
  const html = reportPaper({ ...report, title: report.title || 'Report', facility: facility() });
  const landscape = isWide(report.columns);
  const content = await pdfOfHtml(html, { title: report.title, landscape, margin: 10 });
  return saveReportFile({ name: reportFileName(report.title, report.dateRange, 'pdf'), content });
}

interface FormToSave {
  title: string;
  pageLabels?: readonly string[];
  pages: readonly unknown[];
  dateRange: ReportRange;
}

export async function exportGovernmentFormPdf({ title, ...form }: FormToSave): Promise<boolean> {
  const html = governmentFormPaper({ ...form, title: title || 'Report', facility: facility() });
  const content = await pdfOfHtml(html, { title, margin: 10 });
  const name = reportFileName(`${title || 'report'} gov form`, form.dateRange, 'pdf');
  return saveReportFile({ name, content });
}
