import type { StayToEnd } from '#areas/inpatient/shared/dischargeTypes';
import { hasDied, recordIdOf } from '#areas/patients/services/patient';
import { asText } from '#core/kit/answers';
import { encounterOf } from '../../services/encounter';
import { typeOf, type WorklistRow } from './activePatients';

/** Outpatients simply go; only a stay or an emergency visit has to be ended. */
export const canBeDischarged = (row: WorklistRow): boolean =>
  !hasDied(row) &&
  row.status !== 'discharged' &&
  row.status !== 'completed' &&
  ['IPD', 'ED'].includes(typeOf(row));

/** What a row knows of the stay; the discharge looks up the rest. */
export const stayOfRow = (row: WorklistRow): StayToEnd => ({
  patient: row,
  patientId: recordIdOf(row),
  type: typeOf(row),
  admissionId: asText(row.admissionId),
  emergencyVisitId: asText(row.edVisitId),
  doctorId: encounterOf(row).doctorId,
});
