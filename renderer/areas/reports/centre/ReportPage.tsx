import { EmptyState } from '#ui/feedback/EmptyState';
import { GovernmentFormsFrame } from '../returns/GovernmentFormsFrame';
import { reportOf } from '../services/reportCatalogue';
import { REPORT_LOADERS } from '../services/reportLoaders';
import { TABULAR_REPORT_LOADERS } from '../services/tabularReports';
import type { ReportPeriod } from '../shared/reportPeriod';
import { ReportDetailViewer } from './ReportDetailViewer';
import { DepartmentReportView, FacilityReportView } from './ReportFigures';

export interface ReportPageProps {
  /** Of the catalogue, such as "ed-wait-analysis". */
  reportId: string;
  /** The time with which it opens; it has a picker of its own. */
  period?: Pick<ReportPeriod, 'from' | 'to'>;
  /** A department that looks at its own report. */
  departmentId?: string;
  canExport?: boolean;
  onBack: () => void;
}

/** One report as a whole page, with its own title and the way back: nothing else stands above it. */
export function ReportPage({ reportId, period, departmentId, canExport, onBack }: ReportPageProps) {
  const report = reportOf(reportId);
  if (!report) return <EmptyState title="There is no such report" />;
  if (report.cat === 'compliance') return <GovernmentFormsFrame formId={report.id} onBack={onBack} />;
  const load = TABULAR_REPORT_LOADERS[report.id];
  return (
    <ReportDetailViewer
      key={`${report.id} ${departmentId}`}
      report={report}
      fetcher={load && (query => load(departmentId, query))}
      canExport={canExport}
      onBack={onBack}
      initialStartDate={period?.from}
      initialEndDate={period?.to}
      figures={
        Object.hasOwn(REPORT_LOADERS, report.id)
          ? range =>
              report.cat === 'dept' ? (
                <DepartmentReportView report={report} departmentId={departmentId} {...range} />
              ) : (
                <FacilityReportView report={report} {...range} />
              )
          : undefined
      }
    />
  );
}
