import { keptItem } from '#core/cache/keptItem';
import { isRecord } from '#core/kit/answers';
import { parseDay, timeNow, today } from '#core/kit/dates';
import type { ReadQuery } from '#core/session/facilityReads';

/** What the list of a department's patients begins with; an empty text means any. */
export const DEPARTMENT_LIST_FILTERS = {
  status: 'active',
  risk: '',
  source: '',
  followUp: '',
  treatment: '',
  gender: '',
  ageBand: '',
  /** Enrolled within so many days, or "today". */
  periodDays: '',
};
export type DepartmentListFilters = typeof DEPARTMENT_LIST_FILTERS;

function filtersOf(stored: unknown): DepartmentListFilters {
  const known = Object.entries(DEPARTMENT_LIST_FILTERS).map(([name, usual]) => {
    const value = isRecord(stored) ? stored[name] : undefined;
    return [name, typeof value === 'string' ? value : usual];
  });
  return Object.fromEntries(known) as DepartmentListFilters;
}

/** This computer keeps them for each department, but never whom somebody searched for. */
const storedFilters = (departmentId: string) => keptItem(`velto_dept_ws_filters_${departmentId}`, filtersOf);

export const readDepartmentListFilters = (departmentId: string): DepartmentListFilters =>
  storedFilters(departmentId).read();

export const storeDepartmentListFilters = (departmentId: string, filters: DepartmentListFilters): void => {
  storedFilters(departmentId).write(filtersOf(filters));
};

const DAY = 86_400_000;

function enrolledSince(period: string): string | undefined {
  if (period === 'today') return parseDay(today())?.toISOString();
  return period ? new Date(timeNow().getTime() - Number(period) * DAY).toISOString() : undefined;
}

/** What the server is asked for; what narrows nothing is left out. */
export function toEnrolmentQuery(
  { periodDays, ...filters }: DepartmentListFilters,
  search = '',
  officerId?: string,
): ReadQuery {
  const set = Object.entries({ ...filters, officerId, q: search.trim() }).filter(([, value]) => value);
  return { ...Object.fromEntries(set), from: enrolledSince(periodDays) };
}
