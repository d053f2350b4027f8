/*
 * Loads the pages of the worklist and words its rows for the screen. loadWorklist turns the chosen
 * tab into a filter of the query and has activePatientOf shape each row that comes back; the other
 * functions work on such rows or their fields, up to stayOfRow, which makes of one what the
 * discharge dialog needs.
 */
import { type ActivePatient, activePatientOf } from '#areas/patients/services/activePatient';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asText, type Page } from '#core/kit/answers';
import type { RegisterQuery } from '#ui/table/useRegister';
import type { StayToEnd } from '../shared/dischargeTypes';

export const WORKLIST_TABS = [
  { value: 'all', label: 'All' },
  { value: 'ipd', label: 'IPD' },
  { value: 'opd', label: 'OPD' },
  { value: 'ed', label: 'ED' },
  { value: 'discharge', label: 'Ready for discharge' },
  { value: 'labs', label: 'Labs pending' },
];
/**
 * What a tab adds to the query. 'all' has no entry and so narrows nothing.
 */
const TABS: Record<string, object> = {
  ipd: { type: 'IPD' },
  opd: { type: 'OPD' },
  ed: { type: 'ED' },
  discharge: { dischargeReady: 'true' },
  labs: { pendingLabs: 'true' },
};

export interface WorklistFilters {
  tab: string;
}

export async function loadWorklist(
  { tab = 'all', sortBy, sortOrder, ...query }: RegisterQuery<WorklistFilters>,
  signal?: AbortSignal,
): Promise<Page<ActivePatient>> {
  // Asks for own keys only, so a word like 'constructor' finds nothing inherited; an unknown tab
  // loads the same as 'all'.
  const own = Object.hasOwn(TABS, tab) ? TABS[tab] : {};
  // Later spreads win: the query may replace the period, and the tab's filter replaces an equal
  // key of the query. sortBy and sortOrder were taken out above and are not sent.
  const page = await dashboardAnalyticsService.getActivePatients(
    { period: 'DAILY', ...query, ...own },
    signal,
  );
  return { ...page, rows: page.rows.map(activePatientOf) };
}

/** Somebody may stand there once for each open visit. */
export function keyOf({ _id, visit }: ActivePatient): string {
  // The patient's id comes last, for a visit that has no id at all.
  return visit.admissionId || visit.emergencyVisitId || visit.outpatientVisitId || visit._id || _id;
}

export function placeOf({ visit: { bed, ward, department } }: ActivePatient): string {
  // Bed '12' in ward 'B' gives '12, B'. The department counts only without a ward, and with none
  // of them it is '--'.
  return [bed, ward || department].filter(Boolean).join(', ') || '--';
}

export function genderText(gender: unknown): string {
  const word = asText(gender).trim().toLowerCase();
  if (['', 'unknown', 'null', '--'].includes(word)) return 'Unknown';
  if (word === 'm' || word === 'male') return 'Male';
  if (word === 'f' || word === 'female') return 'Female';
  // The empty word was dealt with above, so there is a first letter: 'other' becomes 'Other'.
  return word[0]!.toUpperCase() + word.slice(1);
}

/** "in_progress" as "In Progress". */
export const statusText = (status: unknown): string =>
  asText(status)
    .toLowerCase()
    .replace(/_/g, ' ')
    .replace(/(^|\s)\S/g, letter => letter.toUpperCase()) || '--';

/** Whoever lies in a ward or waits in the emergency department; outpatients simply go. */
export const canBeDischarged = ({ isAdmitted, visit }: ActivePatient): boolean =>
  isAdmitted || Boolean(visit.admissionId || visit.emergencyVisitId);

export function stayOfRow(row: ActivePatient): StayToEnd {
  const { admissionId, emergencyVisitId, bed, doctorId } = row.visit;
  // The dashes are meant for reading only, so an unknown place goes on as undefined.
  const place = placeOf(row);
  return {
    patient: row.source,
    patientId: row._id,
    type: row.type,
    admissionId,
    emergencyVisitId,
    doctorId,
    bedNumber: bed,
    place: place === '--' ? undefined : place,
  };
}
