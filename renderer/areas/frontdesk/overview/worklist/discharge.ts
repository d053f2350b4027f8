import type { StayToEnd } from '#areas/inpatient/shared/dischargeTypes';
import type { ActivePatient } from '#areas/patients/services/activePatient';

/** Outpatients simply go; only a stay or an emergency visit has to be ended. */
export const canBeDischarged = ({ isDeceased, status, type }: ActivePatient): boolean =>
  !isDeceased && !['discharged', 'completed'].includes(status) && ['IPD', 'ED'].includes(type);

/** What a row knows of the stay; the discharge looks up the rest. */
export const stayOfRow = ({ _id, type, visit, source }: ActivePatient): StayToEnd => ({
  patient: source,
  patientId: _id,
  type,
  admissionId: visit.admissionId,
  emergencyVisitId: visit.emergencyVisitId,
  doctorId: visit.doctorId,
});
