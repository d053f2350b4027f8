/*
 * Shows a department's reports below a summary of its present patients, and puts a single report
 * in their place once a card is clicked. The department's name or module decides its kind, the
 * kind decides the reports, and the id held in `open` decides between list and report. The patient
 * figures are loaded apart from the list, so a failure there leaves the reports usable.
 */
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { DepartmentSummary } from '#areas/departments/services/workspace/access';
import type { DepartmentScreenProps } from '#areas/departments/shared/departmentScreens';
import { counted } from '#core/display/counts';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { type ReportDefinition, reportsForDepartment } from '../services/reportCatalogue';
import { CHART_THEME } from '../shared/chartTheme';
import { kindOfDepartment, resolveReportCenterPeriod } from './centreRules';
import { ReportCard } from './ReportCenter';
import { ReportPage } from './ReportPage';
import { ProportionBars, ShareLegend } from './ShareBars';
import './report-centre.css';

/** What is due each month stands first. */
const returnsFirst = (reports: readonly ReportDefinition[]) => {
  // The end of the id decides: "x-monthly", "x-monthly-stats", "x-summary" and "x-audit-stats"
  // count as returns, while "x-monthly-log" does not. A report with a new kind of ending stays in
  // the second group until the pattern knows it.
  const isReturn = ({ id }: ReportDefinition) => /-monthly(-stats)?$|-summary$|-audit-stats$/.test(id);
  // Two filters keep the catalogue's order within both groups.
  return [...reports.filter(isReturn), ...reports.filter(report => !isReturn(report))];
};

/** The reports of one department, for those who work there. */
export function DepartmentReportsScreen({ department }: DepartmentScreenProps) {
  const [open, setOpen] = useState<string>();
  const { name, specialtyModule } = department;
  // The name is tried first and the module is the fallback. Where neither is recognised the list
  // is empty, and the screen says so instead of showing reports of other departments.
  const kind = kindOfDepartment({ name }) ?? kindOfDepartment({ code: specialtyModule });
  const reports = returnsFirst(kind ? reportsForDepartment(kind) : []);
  if (open) {
    // The period is worked out while the report is shown and not kept in state. The defaults make
    // both dates strings even if nothing could be resolved.
    const { startDate = '', endDate = '' } = resolveReportCenterPeriod('this-month') ?? {};
    return (
      <ReportPage
        reportId={open}
        departmentId={department._id}
        canExport={department.access.export}
        period={{ from: startDate, to: endDate }}
        onBack={() => setOpen(undefined)}
      />
    );
  }
  return (
    <>
      <PageHeader title="Reports" detail={`${counted(reports.length, 'report')} of ${name}`} />
      <DepartmentPatients departmentId={department._id} />
      {reports.length === 0 ? (
        <EmptyState title={`There are no reports for ${name}`} />
      ) : (
        <div className="rc-reports">
          {reports.map(report => (
            <ReportCard key={report.id} report={report} onOpen={() => setOpen(report.id)} />
          ))}
        </div>
      )}
    </>
  );
}

const NO_PATIENTS = "The department's patients could not be loaded.";

/** The department's patients of now, by how they are treated and how much is at stake. */
function DepartmentPatients({ departmentId }: { departmentId: string }) {
  // One load serves both cards, so their figures come from the same answer, and a failure puts the
  // same sentence in both.
  const summary = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.summary(departmentId, undefined, signal),
    changes: ['enrolments'],
  });
  return (
    <div className="rc-cards rc-figures">
      <PageCard title="Patients by status">
        <Loaded from={summary} failed={NO_PATIENTS} skeleton={<SkeletonRows rows={2} />}>
          {data => (
            <>
              <div className="rc-whole" aria-hidden>
                {byStatus(data).map(({ name, value, colour }) => (
                  <i key={name} style={{ flexGrow: value ?? 0, background: colour }} />
                ))}
              </div>
              <ShareLegend rows={byStatus(data)} />
            </>
          )}
        </Loaded>
      </PageCard>
      <PageCard title="Patients by risk">
        <Loaded from={summary} failed={NO_PATIENTS} skeleton={<SkeletonRows rows={2} />}>
          {data => <ProportionBars rows={byRisk(data)} colourOf={(_, at) => RISK_COLOURS[at]!} />}
        </Loaded>
      </PageCard>
    </div>
  );
}

/**
 * Matched by position with the rows of `byRisk`: critical, high, the rest. A row added or moved
 * there needs the same change here, because the lookup asserts that a colour exists.
 */
const RISK_COLOURS = [CHART_THEME.alert, 'var(--mantine-color-urgent-filled)', CHART_THEME.secondary];

/**
 * An unknown figure on either side leaves the difference unknown rather than zero. The result does
 * not go below zero, so a part that is larger than its whole cannot give a negative share.
 */
const less = (whole?: number, part?: number) =>
  whole === undefined || part === undefined ? undefined : Math.max(0, whole - part);

/**
 * Of 40 active patients with 28 in treatment, 12 have none planned. The values also serve as the
 * flex widths of the bar, where an unknown one takes no room.
 */
const byStatus = ({ activePatients, patientsInTreatment }: DepartmentSummary) => [
  { name: 'With treatment planned', value: patientsInTreatment, colour: CHART_THEME.primary },
  {
    name: 'No treatment planned',
    value: less(activePatients, patientsInTreatment),
    colour: CHART_THEME.secondary,
  },
];

/**
 * `highRisk` is taken to include the critical patients, so they are subtracted to count nobody
 * twice. With 50 active, 12 high and 3 critical the rows are 3, 9 and 38, which add up to 50
 * again.
 */
const byRisk = ({ activePatients, highRisk, criticalRisk }: DepartmentSummary) => [
  { label: 'Critical', value: criticalRisk },
  { label: 'High', value: less(highRisk, criticalRisk) },
  { label: 'Lower, or not judged', value: less(activePatients, highRisk) },
];
