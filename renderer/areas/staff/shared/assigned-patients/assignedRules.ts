/*
 * Decides which assigned patients are shown and how their number is worded. A patient must pass
 * every filter that is set, while "ALL", an empty search and the period "all" let everybody
 * through. The dialog starts from NO_FILTERS, and assignedCount compares against it to tell
 * whether anything is narrowed.
 */
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { daysOfPeriod } from '#core/kit/periods';
import { holdsTyped } from '#core/kit/searchText';
import type { AssignedPatientRow } from '../../services/assignedPatient';

export interface AssignedFilters {
  search: string;
  type: string;
  condition: string;
  /** The code of a period. */
  period: string;
}
/**
 * The order of the fields matters, because assignedCount compares filters as JSON text. Build
 * other filters by spreading this one, which keeps the order.
 */
export const NO_FILTERS: AssignedFilters = { search: '', type: 'ALL', condition: 'ALL', period: 'all' };

export const TYPES = [
  { value: 'ALL', label: 'All Types' },
  { value: 'OPD', label: 'OPD' },
  { value: 'IPD', label: 'IPD' },
  { value: 'ED', label: 'ED' },
];
export const CONDITIONS = [
  { value: 'ALL', label: 'All Conditions' },
  { value: 'stable', label: 'Stable' },
  { value: 'warning', label: 'Warning' },
  { value: 'critical', label: 'Critical' },
  { value: 'deceased', label: 'Deceased' },
];

/** Whoever has an open critical finding is looked for among the critical, whatever was said of them earlier. */
function isIn(wanted: string, patient: AssignedPatientRow): boolean {
  // Goes before the findings, so somebody who has died is found only under "deceased", even with a
  // critical finding still open.
  if (patient.isDeceased) return wanted === 'deceased';
  return (patient.criticalFindings.length > 0 ? 'critical' : patient.condition.toLowerCase()) === wanted;
}

export function filterAssigned(
  patients: readonly AssignedPatientRow[],
  { search, type, condition, period }: AssignedFilters,
): AssignedPatientRow[] {
  const days = daysOfPeriod(period);
  return patients.filter(patient => {
    if (!holdsTyped(`${patient.name} ${patient.veltoId}`, search)) return false;
    if (type !== 'ALL' && patient.type !== type) return false;
    if (condition !== 'ALL' && !isIn(condition, patient)) return false;
    if (!days) return true;
    const moment = parseMoment(patient.date);
    const day = moment && toIsoDay(moment);
    // Both ends of the period belong to it. The days are compared as year-first text.
    return day !== undefined && day >= days.start && day <= days.end;
  });
}

/** "3 of 10 patients · view-only" */
export function assignedCount(shown: number, total: number, filters: AssignedFilters): string {
  // The search is trimmed first, so typed blanks don't count as a filter.
  const isFiltered =
    JSON.stringify({ ...filters, search: filters.search.trim() }) !== JSON.stringify(NO_FILTERS);
  const count = isFiltered ? `${shown} of ${total}` : `${total}`;
  // The plural follows the total, not the number shown: "1 of 3 patients", but "1 patient".
  return `${count} patient${total === 1 ? '' : 's'} · view-only`;
}
