import { asText, isRecord } from '#core/kit/answers';
import type { PatientRecord } from '../services/patientRecord';

const DECEASED = ['deceased', 'died', 'expired', 'death'];
const CLOSED = [
  'discharged',
  'transferred_out',
  'transferred out',
  'left_against_advice',
  'left against advice',
];

const statusText = ({ condition, status, encounterStatus, patientStatus }: PatientRecord) =>
  [condition, status, encounterStatus, patientStatus].map(asText).join(' ').toLowerCase();

/** Whether a record or a list row says that the patient has died. */
export function isPatientDeceased(patient: PatientRecord | null | undefined): boolean {
  if (!patient) return false;
  if (patient.isDeceased === true || patient.deceasedDate) return true;
  if (isRecord(patient.patient) && patient.patient.isDeceased === true) return true;
  const text = statusText(patient);
  return DECEASED.some(word => text.includes(word));
}

/** Whether nothing more is to be done for the patient here: gone home, elsewhere, or deceased. */
export function isPatientClosed(patient: PatientRecord | null | undefined): boolean {
  if (!patient) return false;
  const text = statusText(patient);
  return isPatientDeceased(patient) || CLOSED.some(word => text.includes(word));
}
