import { asText, type Fields } from '#core/kit/answers';
import { MORBIDITY_ROW_KIND_LABELS } from './catalogue/morbidityCodeLists';
import type { ReportRange } from './catalogue/reportDefinition';
import { governmentReportsService } from './governmentReportsService';
import { REPORT_CATALOGUE } from './reportCatalogue';

/** What a report's table is asked with: its days, and the choice that some reports have. */
export type TabularQuery = ReportRange & Readonly<Record<string, string | undefined>>;
/** A department's own reports say whose they are. */
export type TabularLoader = (departmentId: string | undefined, query: TabularQuery) => Promise<Fields[]>;

const loadTabularRows =
  (id: string): TabularLoader =>
  (departmentId, { startDate, endDate }) =>
    governmentReportsService.getTabular(id, {
      ...(startDate && { startDate }),
      ...(endDate && { endDate }),
      ...(departmentId && { departmentId }),
    });

const loadMorbidity: TabularLoader = async (_department, { startDate, endDate, codeSet }) => {
  const rows = await governmentReportsService.getMorbidityByCodeList({
    startDate,
    endDate,
    ...(codeSet && { codeSet }),
  });
  return rows.map(row => {
    const kind = asText(row.kind);
    return { ...row, type: MORBIDITY_ROW_KIND_LABELS[kind] ?? kind };
  });
};

/** The rows of every report in the catalogue, for its table and files. */
export const TABULAR_REPORT_LOADERS: Readonly<Record<string, TabularLoader>> = Object.fromEntries(
  REPORT_CATALOGUE.map(({ id }) => [
    id,
    id === 'morbidity-by-code-list' ? loadMorbidity : loadTabularRows(id),
  ]),
);
