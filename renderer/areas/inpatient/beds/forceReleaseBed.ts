import { isOfflineError, statusOf } from '#core/http/ApiError';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { isHeld } from '../shared/bedFacts';
import { bedStatusLabel, normalizeDischargeOutcome } from '../vocabulary';

const FAILED = 'Could not force-release this bed. Try releasing via the allocation or contacting support.';
const NOT_ADMITTED = [400, 404, 409, 422];
const OTHERS =
  'Nothing was changed: this is no longer who lies in the bed. Close this and look at the bed again.';

/** Reads the bed from its server: a copy would not tell whether somebody lies there. */
async function readBed(id: string): Promise<Bed> {
  const { value, fromDevice } = await watchDeviceAnswers(() => bedManagementService.getById(id));
  if (fromDevice) throw new Error('A bed can only be released with a connection. Tell the ward meanwhile.');
  return value;
}

/**
 * Frees a bed that is marked as held although nobody's hold on it is known: each step may be refused, and what
 * counts is the state that the server tells in the end.
 */
export async function forceReleaseBed(bed: Bed, outcome: string): Promise<string> {
  const present = await readBed(bed.id);
  if ((present.patientId || '') !== (bed.patientId || '')) throw new Error(OTHERS);
  const tryStep = (step: Promise<unknown>) =>
    step.then(
      () => true,
      (error: unknown) => {
        if (isOfflineError(error)) throw error;
        return false;
      },
    );
  if (bed.patientId) {
    const dischargeOutcome = normalizeDischargeOutcome(outcome);
    await inpatientAdmissionsService
      .dischargeByPatient(bed.patientId, { dischargeOutcome })
      .catch((error: unknown) => {
        // Whoever is not admitted needs no discharge; anybody else would be left admitted without a bed.
        if (!NOT_ADMITTED.includes(statusOf(error) ?? 0)) throw error;
      });
  }
  await tryStep(bedManagementService.markPendingDischarge(bed.id));
  await tryStep(bedManagementService.markPatientDeparted(bed.id));
  if (!(await tryStep(bedManagementService.completeCleaning(bed.id))))
    await tryStep(bedManagementService.update(bed.id, { status: 'available' }));
  const now = await readBed(bed.id).catch(() => undefined);
  if (!now || isHeld(now)) throw new Error(FAILED);
  return bedStatusLabel(now.status);
}
