import { type Fields, isRecord } from '#core/kit/answers';
import { addDays, formatDay, MONTHS, today as presentDay } from '#core/kit/dates';
import { customCode, type DayRange, monthCode, monthOf, weekOf } from '#core/kit/periods';
import { searchForm } from '#core/kit/searchText';
import {
  type GovernmentFormBinding,
  normalizeReportDepartment,
  REPORT_DEPARTMENTS,
  REPORT_GROUPS,
  type ReportDefinition,
  type ReportGroup,
} from '../services/reportCatalogue';
import { REPORT_CATEGORY_ORDER } from '../vocabulary';

/** The kind of a department: by its template, else its code, else its name, whichever says something. */
export const kindOfDepartment = ({ templateCode, code, name }: Fields): string | undefined =>
  [templateCode, code, name]
    .map(normalizeReportDepartment)
    .find(key => Object.hasOwn(REPORT_DEPARTMENTS, key));

/** The facility's own departments of a report; its figures are those of the first one. */
export const departmentsOfReport = (departments: readonly Fields[], kind?: string) =>
  departments
    .filter(each => kind && kindOfDepartment(each) === kind)
    .map(({ _id, id, name }) => ({ id: String(_id ?? id), name: String(name ?? '') }));

/** Which departments work inside of another one, without being one of their own. */
const COMPANIONS: Readonly<Record<string, readonly string[]>> = {
  laboratory: ['blood_bank', 'histopathology'],
  infectious_disease: ['tb_leprosy'],
};

const isOpen = ({ isActive, status }: Fields) => isActive !== false && status !== 'disabled';

/** The kinds of departments that a facility runs, each once, their companions last; with what works for it elsewhere. */
export function facilityDepartments(
  departments: readonly Fields[],
  linked: readonly (string | false)[] = [],
): string[] {
  const here = departments
    .filter(each => isRecord(each) && isOpen(each))
    .flatMap(each => kindOfDepartment(each) ?? []);
  const own = new Set([...here, ...linked.filter(each => each !== false)]);
  const companions = [...own].flatMap(key => COMPANIONS[key] ?? []);
  return [...new Set([...own, ...companions])];
}

export interface CentreFilters {
  searchQuery: string;
  activeCat: string;
  activeDept: string;
}

/** What somebody sees of the reports that the facility has. */
export function findReports(
  reports: readonly ReportDefinition[],
  { searchQuery, activeCat, activeDept }: CentreFilters,
): ReportDefinition[] {
  const wanted = searchQuery.trim() && searchForm(searchQuery);
  return reports.filter(({ cat, dept, title, desc = '' }) => {
    if (activeCat !== 'all' && cat !== activeCat) return false;
    if (activeDept !== 'all' && cat === 'dept' && dept !== activeDept) return false;
    return !wanted || [title, desc].some(text => searchForm(text).includes(wanted));
  });
}

interface ReportGroupRows {
  key: ReportGroup;
  label: string;
  colour: string;
  reports: ReportDefinition[];
}

export const groupReports = (reports: readonly ReportDefinition[]): ReportGroupRows[] =>
  REPORT_CATEGORY_ORDER.map(key => ({
    key,
    ...REPORT_GROUPS[key],
    reports: reports.filter(({ cat }) => cat === key),
  })).filter(group => group.reports.length > 0);

/** Every word with a capital letter. */
export const capitalised = (text: string): string =>
  text.replace(/(^|\s)\S/g, letter => letter.toUpperCase());

/** The pages of an answer, as the form binds them. */
export function pagesOfForm(form: GovernmentFormBinding, answer: unknown): readonly unknown[] {
  const data = (isRecord(answer) && answer.data) || answer;
  if (form.govPages) return form.govPages(data ?? {});
  return form.pages > 1 && Array.isArray(data) ? data : [data];
}

interface CentrePeriod {
  startDate: string;
  endDate: string;
  label: string;
}

const monthName = (day: string) => `${MONTHS[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`;

/** The days of a word such as "last-week"; nothing for one that nobody knows. */
export function resolveReportCenterPeriod(word: string, day = presentDay()): CentrePeriod | undefined {
  const period = ({ start, end }: DayRange, label: string) => ({ startDate: start, endDate: end, label });
  const one = (on: string, name: string) => period({ start: on, end: on }, name + formatDay(on, 'short'));
  const lastMonth = addDays(monthOf(day).start, -1);
  switch (word) {
    case 'today':
      return one(day, 'Today — ');
    case 'yesterday':
      return one(addDays(day, -1), 'Yesterday — ');
    case 'this-week':
      return period(weekOf(day), 'This Week');
    case 'last-week':
      return period(weekOf(addDays(day, -7)), 'Last Week');
    case 'this-month':
      return period(monthOf(day), monthName(day));
    case 'last-month':
      return period(monthOf(lastMonth), monthName(lastMonth));
    default:
      return undefined;
  }
}

/** The picker's code of some days: a whole month is called by its name. */
export function periodCode(from: string, to: string): string {
  const month = monthOf(from);
  return month.start === from && month.end === to ? monthCode(from) : customCode(from, to);
}
