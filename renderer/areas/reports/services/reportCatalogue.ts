import { DEPARTMENT_GOVERNMENT_FORMS } from './catalogue/departmentGovernmentForms';
import { departmentReports } from './catalogue/departmentReports';
import { facilityReports } from './catalogue/facilityReports';
import { governmentReturns } from './catalogue/governmentReturns';
import type { ReportDefinition } from './catalogue/reportDefinition';
import { REPORT_DEPARTMENTS } from './catalogue/reportDepartments';

export { dentalGovernmentPages } from './catalogue/departmentGovernmentForms';
export type {
  GovernmentFormBinding,
  ReportColumn,
  ReportDefinition,
  ReportGroup,
  ReportRange,
} from './catalogue/reportDefinition';
export {
  normalizeReportDepartment,
  REPORT_DEPARTMENTS,
  reportDepartmentLabel,
} from './catalogue/reportDepartments';

/** How reports are sorted, each with the colour of its group. */
export const REPORT_GROUPS = {
  core: { label: 'Core Reports', colour: '#3B82F6' },
  finance: { label: 'Finance', colour: '#10B981' },
  dept: { label: 'Department', colour: '#8B5CF6' },
  compliance: { label: 'Compliance', colour: '#F59E0B' },
} as const;

/** Every report that the system serves, in the order in which lists show them. */
export const REPORT_CATALOGUE: readonly ReportDefinition[] = [
  ...facilityReports,
  ...departmentReports.map(report =>
    Object.hasOwn(DEPARTMENT_GOVERNMENT_FORMS, report.id)
      ? { ...report, governmentForm: DEPARTMENT_GOVERNMENT_FORMS[report.id] }
      : report,
  ),
  ...governmentReturns,
];

const byId = new Map(REPORT_CATALOGUE.map(report => [report.id, report]));
export const reportOf = (id: string): ReportDefinition | undefined => byId.get(id);

interface ReportOffer {
  /** ISO code of the facility's country. */
  country?: string;
  /** The departments that it runs. */
  deptSet?: ReadonlySet<string>;
  features?: ReadonlySet<string>;
}

/** The reports that a facility is offered; what is not known holds nothing back. */
export function filterReportCatalogue(
  { country, deptSet, features }: ReportOffer = {},
  catalogue = REPORT_CATALOGUE,
): ReportDefinition[] {
  return catalogue.filter(report => {
    if (report.disabled || (report.country && country && report.country !== country)) return false;
    const isDepartments = report.cat === 'dept' || (report.cat === 'compliance' && report.dept);
    if (deptSet && isDepartments && !deptSet.has(report.dept ?? '')) return false;
    return !(report.feature && features && !features.has(report.feature));
  });
}

const isDepartmentReport = ({ cat, disabled, dept }: ReportDefinition) =>
  cat === 'dept' && !disabled && Boolean(dept);

export const reportsForDepartment = (department: string): ReportDefinition[] =>
  REPORT_CATALOGUE.filter(report => isDepartmentReport(report) && report.dept === department);

/** The departments that have reports, in the order of their first one. */
export const reportDepartments = (): string[] => [
  ...new Set(REPORT_CATALOGUE.filter(isDepartmentReport).map(({ dept = '' }) => dept)),
];

export const departmentHeading = (key = ''): { label: string; colour: string } =>
  Object.hasOwn(REPORT_DEPARTMENTS, key) ? REPORT_DEPARTMENTS[key]! : { label: key, colour: '#64748B' };
