import { emergencyService } from '#areas/doctor/services/emergencyService';
import { type DischargeForm, describeEdOutcome } from '#areas/doctor/shared/emergencyRules';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { normalizeDischargeOutcome } from '#areas/inpatient/vocabulary';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { type EncounterContext, resolveEncounterId } from '../encounterId';

const NO_VISIT = 'No open emergency visit was found for this patient. Refresh the page and try again.';
const NO_DOCTOR = 'No assigned doctor found. Please assign a doctor before discharging.';
const NO_ADMISSION =
  'No inpatient admission record found for this patient. The patient may not have been formally admitted.';
const NOT_ADMITTED =
  'This patient has no active admission record and cannot be discharged. They may not have been formally admitted as an inpatient.';
const OUTPATIENT = 'OPD patients do not require a discharge process. Their visit is completed automatically.';
const NEVER_ADMITTED =
  'No active inpatient admission found for this patient. They may be listed as IPD but were never formally admitted. Please check with the backend team or admit the patient first.';

export interface DischargeCheck {
  admissionId?: string;
  /** Why there is nothing to discharge from. */
  unavailable?: string;
}

/** Whether there is something to discharge the patient from. */
export async function checkDischarge(context: EncounterContext): Promise<DischargeCheck> {
  const { type } = context.encounter;
  if (type === 'ED') return {};
  const admissionId = await resolveEncounterId('IPD', context);
  if (admissionId) return { admissionId };
  return { unavailable: type === 'OPD' ? OUTPATIENT : NEVER_ADMITTED };
}

const worded = (error: unknown): Error => {
  const message = apiErrorMessage(error, 'Failed to discharge patient. Please try again.');
  return new Error(/no active admission found/i.test(message) ? NOT_ADMITTED : message);
};

async function fromWard(form: DischargeForm, admissionId: string | undefined, context: EncounterContext) {
  const { view, row, patientId } = context;
  const dischargingDoctorId = firstOf(
    asText(view.doctorId),
    idOf(typeof row.doctor === 'object' ? row.doctor : undefined),
    asText(row.assignedDoctorId),
    asText(row.doctorId),
  );
  if (!dischargingDoctorId) throw new Error(NO_DOCTOR);
  const summary = form.dischargeSummary.trim();
  const instructions = form.followUpInstructions.trim();
  const body = {
    dischargingDoctorId,
    ...(summary && { dischargeSummary: summary }),
    ...(instructions && { followUpInstructions: instructions }),
    dischargeOutcome: normalizeDischargeOutcome(form.dischargeType),
  };
  if (admissionId) return inpatientAdmissionsService.discharge(admissionId, body);
  if (!patientId) throw new Error(NO_ADMISSION);
  return inpatientAdmissionsService.dischargeByPatient(patientId, body);
}

async function fromEmergency(form: DischargeForm, context: EncounterContext) {
  const visitId = await resolveEncounterId('ED', context);
  if (!visitId) throw new Error(NO_VISIT);
  return emergencyService.discharge(visitId, describeEdOutcome(form));
}

/** Ends the emergency visit or the stay in the ward. */
export async function dischargePatient(
  form: DischargeForm,
  check: DischargeCheck,
  context: EncounterContext,
): Promise<unknown> {
  try {
    if (context.encounter.type === 'ED') return await fromEmergency(form, context);
    return await fromWard(form, check.admissionId, context);
  } catch (error) {
    throw worded(error);
  }
}
