import type { StayToEnd } from '#areas/inpatient/shared/dischargeTypes';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { typeOf, type WorklistRow } from './activePatients';

/** Outpatients simply go; only a stay or an emergency visit has to be ended. */
export const canBeDischarged = (row: WorklistRow): boolean =>
  !row.isDeceased &&
  row.status !== 'discharged' &&
  row.status !== 'completed' &&
  ['IPD', 'ED'].includes(typeOf(row));

/** What a row knows of the stay; the discharge looks up the rest. */
export const stayOfRow = (row: WorklistRow): StayToEnd => ({
  patient: row,
  patientId: asText(firstOf(row.id, row._id)),
  type: typeOf(row),
  admissionId: asText(row.admissionId),
  emergencyVisitId: asText(row.edVisitId),
  doctorId: asText(
    firstOf(row.doctorId, isRecord(row.doctor) ? row.doctor.id : undefined, row.assignedDoctorId),
  ),
});
