import { departmentReports } from '#areas/reports/services/catalogue/departmentReports';
import { refuse } from '../../kit/answers';
import type { Call } from '../../kit/routes';
import type { Department } from '../../sample/places';
import { accessIn } from '../departmentAccess';
import { needRight } from '../rights';
import { daysOf, type ReportDays } from './days';
import { departmentsOfKind } from './tables/people';

/** Whose figures and returns these are too: those who work there read them without the hospital's other reports. */
const ALSO_OF: Readonly<Record<string, string>> = {
  'ed-wait-times': 'emergency',
  'ed-flow-stats': 'emergency',
  'ae-monthly': 'emergency',
  'bed-occupancy/trend': 'icu',
  'lab-turnaround': 'laboratory',
  'theatre-utilisation': 'surgery',
  'blood-transfusion-monthly': 'blood_bank',
  'maternal-indicators': 'maternity',
  'ophthalmology-quarterly': 'ophthalmology',
  'cancer-report': 'oncology',
  'surv3-gov': 'sti',
};

const isOpenTo = (call: Call, department: Department) =>
  Object.values(accessIn(call, department).tabs).some(level => level !== 'none');
const worksIn = (call: Call, department: Department) =>
  /member|department/.test(accessIn(call, department).source);

/**
 * The days of a report, for whoever may read it: a department's for those who work there, the hospital's for those who read
 * reports. Registers that tell of HIV, infections or mental illness are for those alone who may open these records.
 */
export function daysOfReport(call: Call, id: string): ReportDays {
  const report = departmentReports.find(each => each.id === id);
  const kind = report?.dept ?? ALSO_OF[id];
  const departments = kind ? departmentsOfKind(call, kind) : [];
  if (!departments.some(each => worksIn(call, each)))
    needRight(call, 'report', 'read', 'Your role may not read reports');
  if (report?.confidential) {
    if (departments.length === 0)
      needRight(call, 'patient', 'read', 'This register names patients, whose records you may not open');
    else if (!departments.some(each => isOpenTo(call, each)))
      refuse(
        403,
        `${report.title} names patients of ${departments[0]!.name}: only those who work there open it`,
        { code: 'DEPARTMENT_ACCESS' },
      );
  }
  return daysOf(call);
}
