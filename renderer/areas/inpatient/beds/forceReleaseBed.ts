import { isOfflineError, statusOf } from '#core/http/ApiError';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { isHeld } from '../shared/bedFacts';
import { needOccupant, readPresentBed } from '../shared/occupant';
import { bedStatusLabel, normalizeDischargeOutcome, WARD_TRANSFER } from '../vocabulary';

const FAILED = 'Could not force-release this bed. Try releasing via the allocation or contacting support.';
const NOT_ADMITTED = [400, 404, 409, 422];

/**
 * Frees a bed that is marked as held although nobody's hold on it is known: each step may be refused, and what
 * counts is the state that the server tells in the end.
 */
export async function forceReleaseBed(bed: Bed, outcome: string): Promise<string> {
  await needOccupant(bed.id, bed.patientId);
  const tryStep = (step: Promise<unknown>) =>
    step.then(
      () => true,
      (error: unknown) => {
        if (isOfflineError(error)) throw error;
        return false;
      },
    );
  const dischargeOutcome = normalizeDischargeOutcome(outcome);
  // Whoever goes to another ward stays admitted, and waits for a bed there.
  if (bed.patientId && dischargeOutcome !== WARD_TRANSFER) {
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
  const now = await readPresentBed(bed.id).catch(() => undefined);
  if (!now || isHeld(now)) throw new Error(FAILED);
  return bedStatusLabel(now.status);
}
