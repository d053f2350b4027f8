import { needsTriage as isUntriaged } from '#areas/emergency/services/emergencyRules';
import type { AssignedDoctor } from '#areas/patients/shared/care-team/AssignedDoctorsCell';
import { ageText as ageOfChild } from '#core/display/ages';
import { asText, type Fields } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import { type ListedPatient, listedPatientOf } from '../services/listedPatient';

/** A row of the nurse's patients. */
export interface PatientTableRow
  extends Pick<
    ListedPatient,
    'type' | 'edStatus' | 'emergencyVisitId' | 'isDeceased' | 'mrn' | 'name' | 'criticalFindings' | 'triage'
  > {
  id: string;
  /** Whole years; nothing when unknown. */
  age?: number;
  /** "5 d", "23 mo": of a child under two years, for whom a year is too long. */
  youngAge?: string;
  condition: string;
  status: string;
  /** Nothing when nobody said who they are, which is not "nobody". */
  assignedDoctors?: AssignedDoctor[];
  /** Bed and ward; empty for whoever lies in none. */
  bed: string;
  ward: string;
  /** In theatre, in recovery or between the two: "Recovery". */
  away: string;
  raw: Fields;
}

/** Stands for what is not known. */
export const UNKNOWN = '—';

function statusOf({ type, status }: ListedPatient): string {
  if (type === 'IPD') return 'Admitted';
  if (type === 'ED') return 'Emergency';
  if (type === 'NO_VISIT') return status === 'assigned' ? 'Assigned' : 'Enrolled';
  return status || 'Consulted';
}

export function toPatientTableRow(source: Fields): PatientTableRow {
  const row = listedPatientOf(source);
  const { type, edStatus, emergencyVisitId, isDeceased, criticalFindings, triage, dateOfBirth: born } = row;
  const stated = Number.parseInt(row.age, 10);
  const age = Number.isNaN(stated) ? ageOf(born) : stated;
  return {
    type,
    edStatus,
    emergencyVisitId,
    isDeceased,
    criticalFindings,
    triage,
    bed: row.bedNumber,
    ward: row.ward,
    away: row.away,
    id: row._id,
    name: row.name || 'Unknown Patient',
    mrn: row.mrn || UNKNOWN,
    age: age || undefined,
    youngAge: (ageOf(born) ?? 2) < 2 ? ageOfChild(born) : undefined,
    condition: row.condition,
    status: statusOf(row),
    assignedDoctors: row.assignedDoctors as AssignedDoctor[] | undefined,
    raw: source,
  };
}

/** "Critical Care" for "critical_care". */
const inWords = (text: string) =>
  text.replaceAll('_', ' ').replace(/(^|\s)\p{L}/gu, letter => letter.toUpperCase());

export const conditionText = ({ isDeceased, condition }: PatientTableRow): string =>
  isDeceased ? 'Deceased' : inWords(condition) || UNKNOWN;
export const statusText = ({ isDeceased, status }: PatientTableRow): string =>
  isDeceased ? 'Deceased' : inWords(status) || 'Active';
export const ageText = ({ age, youngAge }: PatientTableRow): string =>
  youngAge || (age === undefined ? UNKNOWN : `${age}\u00a0yrs`);
export const doctorsText = ({ assignedDoctors }: PatientTableRow): string =>
  assignedDoctors
    ? assignedDoctors
        .map(doctor => asText(doctor.name).trim())
        .filter(Boolean)
        .join('; ') || 'Not assigned'
    : UNKNOWN;

/** Somebody who came in to the emergency department and whom nobody has triaged yet. */
export const needsTriage = ({ type, emergencyVisitId, edStatus, triage }: PatientTableRow): boolean =>
  type === 'ED' &&
  emergencyVisitId !== '' &&
  isUntriaged({ status: edStatus.toLowerCase() || 'arrived', priority: triage });
