import { apiClient } from '#core/http/apiClient';
import { today } from '#core/kit/dates';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import { printHtml } from '#ui/files/print';
import { saveFile } from '#ui/files/saveFile';
import { activityLogService } from '../services/activityLogService';
import { auditReportName, buildAuditReport, gatherEvents } from './auditReport';

type Filters = Record<string, string>;

/** The server writes the file: it holds every event that fits, not only those that were shown. */
export async function exportAuditCsv(filters: Filters): Promise<void> {
  const file = await apiClient.getBlob(
    activityLogService.getExportUrl(filters),
    status => `Export failed: ${status}`,
  );
  const type = 'text/csv;charset=utf-8;';
  // Reading takes away the mark that the server has set.
  await saveFile({ name: `audit-logs-${today()}.csv`, content: forSpreadsheets(await file.text()), type });
}

/** Prints what fits the filters, which `only` tells in words. Where nothing can be printed, the paper is saved as a file. */
export async function printAuditReport(filters: Filters, only: string): Promise<void> {
  const gathered = await gatherEvents((page, limit) =>
    activityLogService.getAll({ ...filters, page, limit }),
  );
  const html = buildAuditReport({ ...gathered, ...filters, only });
  void activityLogService.log({
    action: 'PRINT',
    module: 'system',
    page: '/activity-log/report',
    resourceType: 'AuditLog',
  });
  try {
    await printHtml(html, { title: 'Audit Report' });
  } catch {
    await saveFile({ name: auditReportName(today()), content: html, type: 'text/html;charset=utf-8' });
  }
}
