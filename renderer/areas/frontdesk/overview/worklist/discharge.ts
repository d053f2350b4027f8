import { emergencyService } from '#areas/doctor/services/emergencyService';
import { type DischargeForm, describeEdOutcome } from '#areas/doctor/shared/emergencyRules';
import {
  admissionIdOf,
  inpatientAdmissionsService,
} from '#areas/inpatient/services/inpatientAdmissionsService';
import { DEFAULT_DISCHARGE_OUTCOME, normalizeDischargeOutcome } from '#areas/inpatient/vocabulary';
import { asText, type Fields, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { typeOf, type WorklistRow } from './activePatients';

export type { DischargeForm } from '#areas/doctor/shared/emergencyRules';

export const EMPTY_DISCHARGE: DischargeForm = {
  dischargeSummary: '',
  dischargeType: DEFAULT_DISCHARGE_OUTCOME,
  followUpInstructions: '',
};

const FAILED = 'Failed to discharge patient. Please try again.';

/** Outpatients simply go; only a stay or an emergency visit has to be ended. */
export const canBeDischarged = (row: WorklistRow): boolean =>
  !row.isDeceased &&
  row.status !== 'discharged' &&
  row.status !== 'completed' &&
  ['IPD', 'ED'].includes(typeOf(row));

export function dischargeErrorMessage(error: unknown): string {
  const body = isRecord(error) ? error.data : undefined;
  const message = isRecord(body) ? body.message : undefined;
  const text = Array.isArray(message) ? message.map(asText).join('; ') : apiErrorMessage(error, FAILED);
  return text.toLowerCase().includes('no active admission found')
    ? 'This patient has no active admission record and cannot be discharged. They may not have been formally admitted as an inpatient.'
    : text || FAILED;
}

interface Known {
  doctorId: string;
  admissionId: string;
}

/** Who treats the patient and which stay it is; what the row lacks, the server's summary may know. */
async function findStay(target: WorklistRow, patientId: string): Promise<Known> {
  const doctor = isRecord(target.doctor) ? target.doctor : {};
  const known = {
    doctorId: asText(firstOf(target.doctorId, doctor.id, target.assignedDoctorId)),
    admissionId: asText(target.admissionId),
  };
  if (known.doctorId && known.admissionId) return known;
  try {
    const answer = await inpatientAdmissionsService.getAdmissionSummary(patientId);
    const summary = recordOf(answer) ?? {};
    const stay: Fields = isRecord(summary.admission) ? summary.admission : summary;
    const { admittingDoctorId, doctorId, assignedDoctorId } = stay;
    return {
      doctorId: known.doctorId || asText(firstOf(admittingDoctorId, doctorId, assignedDoctorId)),
      admissionId: known.admissionId || admissionIdOf(answer),
    };
  } catch {
    return known;
  }
}

/** Ends the patient's emergency visit or stay, and answers what the server, or the queue, made of it. */
export async function dischargeWorklistPatient(
  target: WorklistRow,
  form: DischargeForm,
  user: { role?: unknown; id?: unknown; _id?: unknown },
): Promise<unknown> {
  const patientId = asText(firstOf(target.id, target._id));
  if (!patientId) throw new Error('Patient/encounter ID is missing. Please try refreshing the page.');
  if (typeOf(target) === 'ED') {
    if (!target.edVisitId)
      throw new Error(
        'No open emergency visit was found for this patient. Refresh the worklist and try again.',
      );
    return emergencyService.discharge(target.edVisitId, describeEdOutcome(form));
  }
  const stay = await findStay(target, patientId);
  const isDoctor = asText(user.role).toLowerCase() === 'doctor';
  const dischargingDoctorId = stay.doctorId || (isDoctor ? asText(firstOf(user.id, user._id)) : '');
  if (!dischargingDoctorId)
    throw new Error('No assigned doctor found. Please assign a doctor before discharging.');
  const { dischargeSummary, followUpInstructions } = form;
  const body = {
    dischargingDoctorId,
    ...(dischargeSummary && { dischargeSummary }),
    ...(followUpInstructions && { followUpInstructions }),
    dischargeOutcome: normalizeDischargeOutcome(form.dischargeType),
  };
  return stay.admissionId
    ? inpatientAdmissionsService.discharge(stay.admissionId, body)
    : inpatientAdmissionsService.dischargeByPatient(patientId, body);
}
