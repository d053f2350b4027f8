/*
 * Turns a patient record of uncertain shape into one flat row for display. The same fact may come
 * under several field names, so a field tries its candidates in a fixed order and takes the first
 * that yields text. Where nothing is found, name, veltoId, type and status get a visible
 * placeholder, while ward and condition stay empty.
 */
import { hasDied } from '#areas/patients/services/patient';
import { ageText, statedAge } from '#core/display/ages';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

/** A patient of one clinician, from whichever list. */
export interface AssignedPatientRow {
  id: string;
  name: string;
  veltoId: string;
  type: string;
  ward: string;
  /** Empty where nobody has judged it. */
  condition: string;
  isDeceased: boolean;
  /** Critical results and readings that nobody has answered. */
  criticalFindings: string[];
  status: string;
  age: string;
  avatar: string;
  careRole: string;
  date: string;
}

const named = (value: unknown): string =>
  isRecord(value) ? asText(firstOf(value.name, value.label, value.value, value.wardName)) : asText(value);
/**
 * Unwraps before it chooses, so an empty candidate gives way to the next: first('', { name: 'Ward
 * 3' }) is 'Ward 3'.
 */
const first = (...values: unknown[]) => values.map(named).find(Boolean) ?? '';

export function normalizeAssignedPatientRow(row: Fields): AssignedPatientRow {
  // Upper case comes first so that 'none' is caught as 'NONE' below and shown as '--'.
  const type = first(row.encounterType, row.type, row.patientType).toUpperCase();
  const names = [asText(row.firstName), asText(row.lastName)].filter(Boolean).join(' ');
  // A birth date wins over a stated age, which is read only where this is empty.
  const born = asText(firstOf(row.dateOfBirth, row.birthDate));
  return {
    id: asText(firstOf(row.patientId, idOf(row), row.encounterId)),
    name: asText(row.name) || asText(row.patientName) || names || asText(row.fullName) || 'Unknown',
    veltoId: first(row.veltoId, row.mrn, row.patientCode) || '--',
    type: type === '' || type === 'NONE' ? '--' : type,
    ward: first(row.ward, row.wardName, row.bedWard),
    condition: first(row.condition, row.clinicalStatus),
    isDeceased: hasDied(row),
    criticalFindings: [row.criticalFindings].flat().map(asText).filter(Boolean),
    status: first(row.status, row.encounterStatus) || '--',
    age: born ? ageText(born) : statedAge(firstOf(row.age, row.ageDisplay)),
    avatar: first(row.profilePhoto, row.profilePicture, row.avatar),
    careRole: first(row.careRole, row.care_role),
    date: first(row.assignedAt, row.date, row.encounterDate, row.startedAt, row.lastVisitDate),
  };
}
