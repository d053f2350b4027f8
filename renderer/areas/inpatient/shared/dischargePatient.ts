import { describeEdOutcome } from '#areas/emergency/services/emergencyRules';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { bedManagementService } from '../services/bedManagementService';
import { type Discharge, inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { normalizeDischargeOutcome } from '../vocabulary';
import type { DischargeForm, EndedStay, StayToEnd } from './dischargeTypes';
import { findStay } from './findStay';
import { needOccupant } from './occupant';

const NO_DOCTOR = 'No assigned doctor found. Please assign a doctor before discharging.';
const NOT_ADMITTED =
  'This patient has no active admission record and cannot be discharged. They may not have been formally admitted as an inpatient.';
const BED_NEEDS_CONNECTION =
  'Nothing was changed. Others wait for this bed, so it can only be released with a connection: tell the ward yourself, and release it once you are online again.';
const BED_UNCLEAR =
  'No answer came, so the bed may be released already, and the patient is still admitted. Others wait for this bed: tell the ward yourself, and press again once you are online. It counts only once.';

/** What an earlier try has done already: the next one does only the rest. */
export interface DischargeSteps {
  isReleased?: boolean;
  /** Nobody answered whether the bed was released. */
  isUnclear?: boolean;
}

const hasAnotherBed = async (patientId: string, bedId: string): Promise<boolean> =>
  (await bedManagementService.getAllocations({ patientId })).some(hold => hold.bedId && hold.bedId !== bedId);

/** Whether the bed is still to be released: an earlier try may have done it without an answer. */
async function isStillHeld(
  patientId: string,
  bedId: string,
  { isUnclear }: DischargeSteps,
): Promise<boolean> {
  try {
    await needOccupant(bedId, patientId);
    return true;
  } catch (error) {
    if (!isUnclear || isOfflineError(error) || (await hasAnotherBed(patientId, bedId))) throw error;
    return false;
  }
}

async function releaseBed(
  { allocationId = '', patientId, bedId }: StayToEnd,
  steps: DischargeSteps,
): Promise<void> {
  let isSent = false;
  try {
    // The hold goes with its patient: it would free the bed to which somebody has moved them meanwhile.
    if (bedId && !(await isStillHeld(patientId, bedId, steps))) return;
    isSent = true;
    await bedManagementService.releaseAllocation(allocationId);
  } catch (error) {
    if (isSent && (isOfflineError(error) || (statusOf(error) ?? 0) >= 500)) steps.isUnclear = true;
    if (!isOfflineError(error)) throw error;
    throw new ApiError(steps.isUnclear ? BED_UNCLEAR : BED_NEEDS_CONNECTION, { isOffline: true });
  }
}

function worded(error: unknown, { isReleased }: DischargeSteps): Error {
  const said = apiErrorMessage(error, 'Failed to discharge patient. Please try again.');
  const message = /no active admission found/i.test(said) ? NOT_ADMITTED : said;
  return new Error(
    isReleased ? `The bed is released, but the patient is still admitted. ${message}` : message,
  );
}

/** The form as it is sent: texts without blanks around them, and nothing that was left empty. */
function bodyOf(form: DischargeForm, doctorId: string | undefined): Discharge {
  const { dischargeOutcome, isInfectious, continueAsOutpatient, ...texts } = form;
  const { finalDiagnosis, finalDiagnosisCode, finalDiagnosisCodeSet, ...others } = texts;
  const coded = finalDiagnosis?.trim() ? { finalDiagnosis, finalDiagnosisCode, finalDiagnosisCodeSet } : {};
  const entered = Object.entries({ ...others, ...coded }).flatMap(([name, text]) =>
    text?.trim() ? [[name, text.trim()]] : [],
  );
  return {
    ...(doctorId && { dischargingDoctorId: doctorId }),
    ...Object.fromEntries(entered),
    ...(isInfectious !== undefined && { isInfectious }),
    ...(continueAsOutpatient !== undefined && { continueAsOutpatient }),
    dischargeOutcome: normalizeDischargeOutcome(dischargeOutcome),
  };
}

async function endStay(stay: StayToEnd, form: DischargeForm, steps: DischargeSteps): Promise<string> {
  const found = await findStay(stay);
  const { unavailable, emergencyVisitId, admissionId, doctorId, patientId, allocationId } = found;
  if (unavailable && !steps.isReleased) throw new Error(unavailable);
  // Whoever frees a bed may not know the doctor, and the bed must not wait for that.
  if (!emergencyVisitId && !doctorId && !allocationId) throw new Error(NO_DOCTOR);
  if (allocationId && !steps.isReleased) {
    await releaseBed(found, steps);
    steps.isReleased = true;
  }
  if (emergencyVisitId) {
    const words = { ...form, dischargeType: form.dischargeOutcome };
    await emergencyService.discharge(emergencyVisitId, describeEdOutcome(words));
    return '';
  }
  const body = bodyOf(form, doctorId);
  if (admissionId) await inpatientAdmissionsService.discharge(admissionId, body);
  else await inpatientAdmissionsService.dischargeByPatient(patientId, body);
  return admissionId ?? '';
}

/**
 * Ends a stay in the hospital: the one way for all screens. A bed that is released with it must be known to be
 * free at once, so that needs a connection; a discharge alone may wait on this device.
 */
export async function dischargePatient(
  stay: StayToEnd,
  form: DischargeForm,
  steps: DischargeSteps = {},
): Promise<EndedStay> {
  try {
    const { value, waits } = await watchQueuedWrites(() => endStay(stay, form, steps));
    return { admissionId: value, waits };
  } catch (error) {
    throw worded(error, steps);
  }
}
