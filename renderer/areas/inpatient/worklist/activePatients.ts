import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asText, expectPage, type Fields, firstOf, isRecord, type Page } from '#core/kit/answers';
import type { PatientLike } from '#ui/people/patientFacts';
import type { RegisterQuery } from '#ui/table/useRegister';
import type { StayToEnd } from '../shared/dischargeTypes';
import { personId } from '../shared/personId';

/** Somebody who is in the hospital now. No field is certain. */
export interface ActivePatientRow extends PatientLike, Fields {
  admissionId?: string;
  edVisitId?: string;
  visitId?: string;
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
export const keyOf = (row: ActivePatientRow): string =>
  asText(firstOf(row.admissionId, row.edVisitId, row.visitId, row.encounterId, row.id, row._id));

export const isCritical = ({ status, condition }: ActivePatientRow): boolean =>
  status === 'Critical' || status === 'critical' || condition === 'critical';

export const placeOf = (row: ActivePatientRow): string =>
  asText(firstOf(row.wardInfo, row.ward, row.location, row.clinic)) || '--';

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
export const canBeDischarged = (row: ActivePatientRow): boolean =>
  row.state === 'Admitted' || row.status === 'Admitted' || Boolean(row.admissionId || row.edVisitId);

export const stayOfRow = (row: ActivePatientRow): StayToEnd => ({
  patient: row,
  patientId: personId(row),
  type: asText(row.type),
  admissionId: asText(row.admissionId),
  bedNumber: asText(row.bedNumber),
  emergencyVisitId: asText(row.edVisitId),
  doctorId: asText(firstOf(row.doctorId, isRecord(row.doctor) ? row.doctor.id : '', row.assignedDoctorId)),
  place: placeOf(row) === '--' ? undefined : placeOf(row),
});
