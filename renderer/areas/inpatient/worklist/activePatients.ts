import { namedVisitOf } from '#areas/patients/services/patient';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asText, expectPage, type Fields, type Page } from '#core/kit/answers';
import type { PatientLike } from '#ui/people/patientFacts';
import type { RegisterQuery } from '#ui/table/useRegister';
import type { StayToEnd } from '../shared/dischargeTypes';
import { personId } from '../shared/personId';

/** Somebody who is in the hospital now. No field is certain. */
export interface ActivePatientRow extends PatientLike, Fields {
  /** IPD, OPD or ED. */
  type?: string;
  allergyFlags?: string[];
  nextAction?: string;
  status?: string;
  state?: string;
}

export const WORKLIST_TABS = [
  { value: 'all', label: 'All' },
  { value: 'ipd', label: 'IPD' },
  { value: 'opd', label: 'OPD' },
  { value: 'ed', label: 'ED' },
  { value: 'discharge', label: 'Ready for discharge' },
  { value: 'labs', label: 'Labs pending' },
];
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
): Promise<Page<ActivePatientRow>> {
  const own = Object.hasOwn(TABS, tab) ? TABS[tab] : {};
  const answer = await dashboardAnalyticsService.getActivePatients(
    { period: 'DAILY', ...query, ...own },
    signal,
  );
  return expectPage<ActivePatientRow>(answer, 'patients');
}

/** Somebody may stand there once for each open visit. */
export function keyOf(row: ActivePatientRow): string {
  const { admissionId, emergencyVisitId, outpatientVisitId, _id } = namedVisitOf(row);
  return admissionId || emergencyVisitId || outpatientVisitId || _id || personId(row);
}

export const isCritical = ({ status, condition }: ActivePatientRow): boolean =>
  status === 'Critical' || status === 'critical' || condition === 'critical';

export function placeOf(row: ActivePatientRow): string {
  const { bed, ward, department } = namedVisitOf(row);
  return [bed, ward || department].filter(Boolean).join(', ') || '--';
}

export function genderText(gender: unknown): string {
  const word = asText(gender).trim().toLowerCase();
  if (['', 'unknown', 'null', '--'].includes(word)) return 'Unknown';
  if (word === 'm' || word === 'male') return 'Male';
  if (word === 'f' || word === 'female') return 'Female';
  return word[0]!.toUpperCase() + word.slice(1);
}

/** "in_progress" as "In Progress". */
export const statusText = (status: unknown): string =>
  asText(status)
    .toLowerCase()
    .replace(/_/g, ' ')
    .replace(/(^|\s)\S/g, letter => letter.toUpperCase()) || '--';

/** Whoever lies in a ward or waits in the emergency department; outpatients simply go. */
export function canBeDischarged(row: ActivePatientRow): boolean {
  const { admissionId, emergencyVisitId } = namedVisitOf(row);
  return row.state === 'Admitted' || row.status === 'Admitted' || Boolean(admissionId || emergencyVisitId);
}

export function stayOfRow(row: ActivePatientRow): StayToEnd {
  const { type, admissionId, emergencyVisitId, bed, doctorId } = namedVisitOf(row);
  const place = placeOf(row);
  return {
    ...{ patient: row, patientId: personId(row), type, admissionId, emergencyVisitId, doctorId },
    bedNumber: bed,
    place: place === '--' ? undefined : place,
  };
}
