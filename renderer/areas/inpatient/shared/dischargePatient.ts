import { emergencyService } from '#areas/doctor/services/emergencyService';
import { describeEdOutcome } from '#areas/doctor/shared/emergencyRules';
import { ApiError, isOfflineError } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { normalizeRoleName } from '#core/kit/roles';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { getCurrentUser } from '#core/session/sessionStore';
import { bedManagementService } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { normalizeDischargeOutcome } from '../vocabulary';
import type { DischargeForm, EndedStay, StayToEnd } from './dischargeTypes';

const NO_DOCTOR = 'No assigned doctor found. Please assign a doctor before discharging.';
const NOT_ADMITTED =
  'This patient has no active admission record and cannot be discharged. They may not have been formally admitted as an inpatient.';
const BED_NEEDS_CONNECTION =
  'Nothing was changed: others wait for this bed, so it can only be released with a connection. Tell the ward yourself, and release it once you are online again.';

/** What an earlier try has done already: the next one does only the rest. */
export interface DischargeSteps {
  isReleased?: boolean;
}

async function releaseBed(allocationId: string): Promise<void> {
  try {
    await bedManagementService.releaseAllocation(allocationId);
  } catch (error) {
    throw isOfflineError(error) ? new ApiError(BED_NEEDS_CONNECTION, { isOffline: true }) : error;
  }
}

function worded(error: unknown, { isReleased }: DischargeSteps): Error {
  const said = apiErrorMessage(error, 'Failed to discharge patient. Please try again.');
  const message = /no active admission found/i.test(said) ? NOT_ADMITTED : said;
  return new Error(
    isReleased ? `The bed is released, but the patient is still admitted. ${message}` : message,
  );
}

/** The admission and its doctor, as far as they can be found; without a connection the server finds them later. */
async function findStay({ patientId, admissionId, doctorId }: StayToEnd) {
  const user = getCurrentUser();
  const own = normalizeRoleName(user?.role) === 'doctor' ? user?.id : undefined;
  if (admissionId && (own || doctorId)) return { admissionId, doctorId: own ?? doctorId };
  const found = await inpatientAdmissionsService.getAdmissionSummary(patientId).catch((error: unknown) => {
    if (admissionId || isOfflineError(error)) return undefined;
    throw error;
  });
  return {
    admissionId: admissionId || found?.admissionId,
    doctorId: own || doctorId || found?.doctorId,
  };
}

async function leaveWard(stay: StayToEnd, form: DischargeForm, steps: DischargeSteps): Promise<string> {
  const { patientId, allocationId } = stay;
  const { admissionId, doctorId } = await findStay(stay);
  // Whoever frees a bed may not know the doctor, and the bed must not wait for that.
  if (!doctorId && !allocationId) throw new Error(NO_DOCTOR);
  if (allocationId && !steps.isReleased) {
    await releaseBed(allocationId);
    steps.isReleased = true;
  }
  const { dischargeOutcome, isInfectious, continueAsOutpatient, ...texts } = form;
  const entered = Object.entries(texts).flatMap(([name, text]) => {
    const given = text?.trim();
    return given ? [[name, given]] : [];
  });
  const body = {
    ...(doctorId && { dischargingDoctorId: doctorId }),
    ...Object.fromEntries(entered),
    ...(isInfectious !== undefined && { isInfectious }),
    ...(continueAsOutpatient !== undefined && { continueAsOutpatient }),
    dischargeOutcome: normalizeDischargeOutcome(dischargeOutcome),
  };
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
  const { emergencyVisitId } = stay;
  try {
    const { value, waits } = await watchQueuedWrites(async () => {
      if (!emergencyVisitId) return leaveWard(stay, form, steps);
      const words = { ...form, dischargeType: form.dischargeOutcome };
      await emergencyService.discharge(emergencyVisitId, describeEdOutcome(words));
      return '';
    });
    return { admissionId: value, waits };
  } catch (error) {
    throw worded(error, steps);
  }
}
