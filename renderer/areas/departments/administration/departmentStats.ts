/*
 * Turns a list of departments into figures: topStats for the headline numbers, analyticsOf for a
 * row per department with sums. Both read staff, patients and beds through metaOf and share
 * occupancyOf for percentages. topStats also weighs what the server told against the list, field
 * by field, while analyticsOf relies on the list and on optional consultation counts. Nothing is
 * stored or changed between calls.
 */
import { asNumber, asText, type Fields, isRecord, nameIn } from '#core/kit/answers';
import type { Department } from '../services/department';
import { getDepartmentMeta } from '../vocabulary';

/** Rounded; undefined where there are no beds. */
export const occupancyOf = (occupied: number | undefined, total: number | undefined): number | undefined =>
  total ? Math.round(((occupied ?? 0) / total) * 100) : undefined;

const metaOf = (department: Department) => getDepartmentMeta(department.name, department);

export interface DepartmentTopStats {
  activeDepartments: number;
  totalStaffAssigned: number;
  patientsSeenToday: number;
  /**
   * Missing when the server names none and no active department has beds.
   */
  highestOccupancy?: { name: string; occupancyPercent: number };
  fastestGrowing: string;
}

/** The figures above the list: what the server counts, and never less than the list itself shows. */
export function topStats(departments: readonly Department[], told: Fields = {}): DepartmentTopStats {
  // Only the department count and the fullest department are limited to active ones; the sums of
  // staff and patients run over the whole list.
  const active = departments.filter(({ status }) => status === 'active');
  const sum = (name: 'staff' | 'patientsToday') =>
    departments.reduce((total, each) => total + metaOf(each)[name], 0);
  // Departments without beds drop out before the sort, because an undefined percentage can't be
  // compared. The sort is stable, so of two at 50 % the one listed first wins.
  const [fullest] = active
    .flatMap(department => {
      const { bedOccupied, bedTotal } = metaOf(department);
      const occupancyPercent = occupancyOf(bedOccupied, bedTotal);
      return occupancyPercent === undefined ? [] : { name: department.name, occupancyPercent };
    })
    .sort((a, b) => b.occupancyPercent - a.occupancyPercent);
  const given = told.highestOccupancy;
  // The server's fullest department counts only if it comes with a numeric percentage; otherwise
  // the one worked out from the list takes its place.
  const percent = isRecord(given) ? asNumber(given.occupancyPercent) : undefined;
  const { fastestGrowing } = told;
  return {
    activeDepartments: Math.max(asNumber(told.activeDepartments) ?? 0, active.length),
    totalStaffAssigned: Math.max(asNumber(told.totalStaffAssigned) ?? 0, sum('staff')),
    patientsSeenToday: asNumber(told.patientsSeenToday) ?? sum('patientsToday'),
    highestOccupancy:
      isRecord(given) && percent !== undefined
        ? { name: asText(given.name), occupancyPercent: percent }
        : fullest,
    fastestGrowing: nameIn(fastestGrowing),
  };
}

export interface AnalyticsRow {
  id: string;
  name: string;
  head: string;
  staff: number;
  patients: number;
  bedTotal: number;
  bedOccupied: number;
  /**
   * Undefined for a department without beds, which is not the same as 0 for one whose beds are
   * empty.
   */
  occupancy?: number;
  wait?: number;
  consultations: number;
}

/** One row a department, and the sums; the occupancy is that of all beds together. */
export function analyticsOf(
  departments: readonly Department[],
  consultationCounts?: Readonly<Record<string, number>>,
) {
  // Missing bed figures become 0 here so that they can be added up; occupancyOf still answers
  // undefined for a total of 0, so the row doesn't claim an occupancy of 0 %.
  const rows = departments.map((department): AnalyticsRow => {
    const { staff, patientsToday, bedTotal = 0, bedOccupied = 0 } = metaOf(department);
    return {
      id: department._id,
      name: department.name,
      head: department.headName,
      staff,
      bedTotal,
      bedOccupied,
      patients: patientsToday,
      occupancy: occupancyOf(bedOccupied, bedTotal),
      wait: department.avgWaitTimeMinutes,
      consultations: consultationCounts?.[department._id] ?? 0,
    };
  });
  // Sums the finished rows, not the departments, so the totals agree with what the rows show.
  // Occupied beds of a row with no bed total are counted too.
  const sum = (name: 'staff' | 'patients' | 'bedTotal' | 'bedOccupied' | 'consultations') =>
    rows.reduce((total, row) => total + row[name], 0);
  const [bedTotal, bedOccupied] = [sum('bedTotal'), sum('bedOccupied')];
  // Unlike in a row, the overall occupancy falls back to 0 when there are no beds at all. The
  // consultation total stays undefined if no counts were passed, so unknown differs from none,
  // although the rows then carry 0.
  return {
    rows,
    totals: {
      bedTotal,
      bedOccupied,
      staff: sum('staff'),
      patients: sum('patients'),
      occupancy: occupancyOf(bedOccupied, bedTotal) ?? 0,
      consultations: consultationCounts && sum('consultations'),
    },
  };
}
