import { describeEdOutcome } from '#areas/emergency/services/emergencyRules';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { ApiError, isOfflineError, isRefusal, statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { bedManagementService } from '../services/bedManagementService';
import { type Discharge, inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { normalizeDischargeOutcome } from '../vocabulary';
import type { DischargeForm, EndedStay, StayToEnd } from './dischargeTypes';
import { type FoundStay, findStay } from './findStay';
import { isStillHeld, needOccupant } from './occupant';

const NO_DOCTOR = 'No assigned doctor found. Please assign a doctor before discharging.';
const NOT_ADMITTED =
  'This patient has no active admission record and cannot be discharged. They may not have been formally admitted as an inpatient.';
const BED_NEEDS_CONNECTION =
  'Nothing was changed. Others wait for this bed, so it can only be released with a connection: tell the ward yourself, and release it once you are online again.';
const BED_UNCLEAR =
  'No answer came, so the patient may be discharged and the bed free already. Others wait for this bed: tell the ward yourself, and press again once you are online. It counts only once.';

/** What an earlier try has done already: the next one does only the rest. */
export interface DischargeSteps {
  /** As it was sent first: the same request again counts once. */
  found?: FoundStay;
  /** The stay has ended. */
  isDischarged?: boolean;
  /** Nobody answered whether it has. */
  isUnclear?: boolean;
}

const hasAnotherBed = async (patientId: string, bedId: string): Promise<boolean> =>
  (await bedManagementService.getAllocations({ patientId })).some(hold => hold.bedId && hold.bedId !== bedId);

/** The hold goes with its patient: somebody may have moved them meanwhile, or an earlier try has emptied the bed. */
async function checkOccupant({ patientId, bedId }: StayToEnd, { isUnclear }: DischargeSteps): Promise<void> {
  if (!bedId) return;
  try {
    await needOccupant(bedId, patientId);
  } catch (error) {
    if (!isUnclear || isOfflineError(error) || (await hasAnotherBed(patientId, bedId))) throw error;
  }
}

/** Servers give the bed back with the discharge; where one does not, that is done here. */
async function giveBedBack({ allocationId = '', patientId, bedId }: StayToEnd): Promise<void> {
  if (bedId) {
    if (await isStillHeld(bedId, patientId)) await bedManagementService.releaseAllocation(allocationId);
    return;
  }
  await bedManagementService.releaseAllocation(allocationId).catch((error: unknown) => {
    if (!isRefusal(error)) throw error;
  });
}

function worded(error: unknown, { isDischarged }: DischargeSteps): Error {
  const said = apiErrorMessage(error, 'Failed to discharge patient. Please try again.');
  if (isDischarged) return new Error(`The patient is discharged, but the bed is not released yet. ${said}`);
  return new Error(/no active admission found/i.test(said) ? NOT_ADMITTED : said);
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

async function send(stay: FoundStay, form: DischargeForm, options?: { noOffline: true }): Promise<unknown> {
  const { emergencyVisitId, admissionId, patientId, doctorId, bedNumber } = stay;
  if (emergencyVisitId) {
    const words = { ...form, dischargeType: form.dischargeOutcome };
    return emergencyService.discharge(emergencyVisitId, describeEdOutcome(words), options);
  }
  const body = bodyOf(form, doctorId);
  return admissionId
    ? inpatientAdmissionsService.discharge(admissionId, body, { ...options, bedNumber })
    : inpatientAdmissionsService.dischargeByPatient(patientId, body, { ...options, bedNumber });
}

/**
 * The stay ends first and the bed is free with it: were the discharge refused after that, somebody would still lie in a
 * bed that others are offered.
 */
async function releaseWithStay(stay: FoundStay, form: DischargeForm, steps: DischargeSteps): Promise<void> {
  let isSent = false;
  try {
    if (!steps.isDischarged) {
      await checkOccupant(stay, steps);
      isSent = true;
      await send(stay, form, { noOffline: true });
      steps.isDischarged = true;
    }
    await giveBedBack(stay);
  } catch (error) {
    if (steps.isDischarged) throw error;
    if (isSent && (isOfflineError(error) || (statusOf(error) ?? 0) >= 500)) steps.isUnclear = true;
    if (!isOfflineError(error)) throw error;
    throw new ApiError(steps.isUnclear ? BED_UNCLEAR : BED_NEEDS_CONNECTION, { isOffline: true });
  }
}

async function endStay(stay: StayToEnd, form: DischargeForm, steps: DischargeSteps): Promise<string> {
  const found = steps.found ?? (await findStay(stay));
  const { unavailable, emergencyVisitId, admissionId, doctorId, allocationId } = found;
  if (unavailable) throw new Error(unavailable);
  // Whoever frees a bed may not know the doctor, and the bed must not wait for that.
  if (!emergencyVisitId && !doctorId && !allocationId) throw new Error(NO_DOCTOR);
  steps.found = found;
  if (allocationId) await releaseWithStay(found, form, steps);
  else await send(found, form);
  return emergencyVisitId ? '' : (admissionId ?? '');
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
