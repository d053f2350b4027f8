import type { AssignedDoctor } from '#areas/patients/shared/care-team/AssignedDoctorsCell';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { ageText as ageOfChild } from '#core/display/ages';
import { asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { ageOf, type DateValue } from '#core/kit/dates';

export type TableEncounter = 'IPD' | 'OPD' | 'ED' | 'NO_VISIT';

/** A row of the nurse's patients, whatever shape the server's had. */
export interface PatientTableRow {
  id: string;
  name: string;
  mrn: string;
  /** Whole years; nothing when unknown. */
  age?: number;
  /** "5 d", "23 mo": of a child under two years, for whom a year is too long. */
  youngAge?: string;
  type: TableEncounter;
  condition: string;
  status: string;
  edStatus: string;
  isDeceased: boolean;
  /** Nothing when nobody said who they are, which is not "nobody". */
  assignedDoctors?: AssignedDoctor[];
  raw: Fields;
}

/** Stands for what is not known. */
export const UNKNOWN = '—';

const TYPES: Record<string, TableEncounter> = {
  NO_VISIT: 'NO_VISIT',
  ...{ IPD: 'IPD', INPATIENT: 'IPD', 'IN-PATIENT': 'IPD', ADMISSION: 'IPD', ADMITTED: 'IPD' },
  ...{ ED: 'ED', EMERGENCY: 'ED', EMERGENCY_VISIT: 'ED' },
  ...{ OPD: 'OPD', OUTPATIENT: 'OPD', APPOINTMENT: 'OPD' },
};
function typeOf(row: Fields): TableEncounter {
  const { type, activeEncounter, patientType, encounterType } = row;
  const word = asText(firstOf(type, inside(activeEncounter).type, patientType, encounterType)).toUpperCase();
  const known = Object.hasOwn(TYPES, word) ? TYPES[word] : undefined;
  if (known) return known;
  if (row.admissionId || row.bedAssignment || row.bed || row.wardId) return 'IPD';
  return row.emergencyVisitId ? 'ED' : 'OPD';
}

function statusOf(type: TableEncounter, row: Fields): string {
  const status = asText(row.status);
  if (type === 'IPD') return 'Admitted';
  if (type === 'ED') return 'Emergency';
  if (type === 'NO_VISIT') return status === 'assigned' ? 'Assigned' : 'Enrolled';
  return status || 'Consulted';
}

function edStatusOf(type: TableEncounter, row: Fields): string {
  const known = firstOf(inside(row.emergencyVisit).status, row.edStatus);
  if (known !== undefined || type !== 'ED') return asText(known);
  return asText(firstOf(inside(row.activeEncounter).status, row.status)) || 'arrived';
}

export function toPatientTableRow(row: Fields): PatientTableRow {
  const raw = isRecord(row.raw) ? row.raw : {};
  const type = typeOf(row);
  const born = firstOf(row.dateOfBirth, row.dob, raw.dateOfBirth) as DateValue;
  const stated = Number.parseInt(asText(row.age), 10);
  const age = Number.isNaN(stated) ? ageOf(born) : stated;
  const doctors = [row.assignedDoctors, raw.assignedDoctors].find(Array.isArray);
  return {
    id: asText(firstOf(row.id, row._id)),
    name: asText(row.name) || 'Unknown Patient',
    mrn: asText(firstOf(row.mrn, row.veltoId, row.patientId, raw.mrn)) || UNKNOWN,
    age: age || undefined,
    youngAge: (ageOf(born) ?? 2) < 2 ? ageOfChild(born) : undefined,
    type,
    condition: asText(row.condition) || UNKNOWN,
    status: statusOf(type, row),
    edStatus: edStatusOf(type, row),
    isDeceased: isPatientDeceased(row) || isPatientDeceased(raw),
    assignedDoctors: doctors && listOf<AssignedDoctor>(doctors),
    raw: row,
  };
}

/** "Critical Care" for "critical_care". */
const inWords = (text: string) =>
  text.replaceAll('_', ' ').replace(/(^|\s)\p{L}/gu, letter => letter.toUpperCase());

export const conditionText = ({ isDeceased, condition }: PatientTableRow): string =>
  isDeceased ? 'Deceased' : inWords(condition);
export const isStable = ({ isDeceased, condition }: PatientTableRow): boolean =>
  !isDeceased && condition.toLowerCase() === 'stable';
export const statusText = ({ isDeceased, status }: PatientTableRow): string =>
  isDeceased ? 'Deceased' : inWords(status) || 'Active';
export const ageText = ({ age, youngAge }: PatientTableRow): string =>
  youngAge || (age === undefined ? UNKNOWN : `${age} yrs`);
export const doctorsText = ({ assignedDoctors }: PatientTableRow): string =>
  assignedDoctors
    ? assignedDoctors
        .map(doctor => asText(doctor.name).trim())
        .filter(Boolean)
        .join('; ') || 'Not assigned'
    : UNKNOWN;

/** Somebody who came in to the emergency department and whom nobody has triaged yet. */
export const needsTriage = ({ type, raw, edStatus }: PatientTableRow): boolean =>
  type === 'ED' && Boolean(raw.emergencyVisitId) && ['', 'arrived'].includes(edStatus.toLowerCase());
