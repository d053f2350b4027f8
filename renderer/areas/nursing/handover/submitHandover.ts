import { statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { handoverService } from '../services/handoverService';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { type HandoverDraft, patientsToHandOver, shiftHandoverOf, singleHandoverOf } from './handoverRules';

export type HandoverOutcome =
  /** Her shift has ended; `told` says of what. */
  | { kind: 'ended'; message: string }
  /** The server has the handover, but not the end of her shift. */
  | { kind: 'open'; message: string }
  /** It waits on this device, and nobody has received it. */
  | { kind: 'waits' };

const isThereAlready = (error: unknown) => statusOf(error) === 409 || /409/.test(apiErrorMessage(error, ''));

/** Gives the patients on: as one handover, else one by one. True when something only waits on this device. */
async function giveOn(draft: HandoverDraft): Promise<boolean> {
  const { known } = patientsToHandOver(draft.shift.beds);
  const batch = shiftHandoverOf(draft, known);
  if (batch) {
    try {
      return (await watchQueuedWrites(() => handoverService.createBatch(batch))).waits;
    } catch {
      // The server may still take them one by one.
    }
  }
  const { value: answers, waits } = await watchQueuedWrites(() =>
    Promise.allSettled(known.map(bed => handoverService.create(singleHandoverOf(draft, bed)))),
  );
  const failed = answers.filter(each => each.status === 'rejected' && !isThereAlready(each.reason)).length;
  if (failed > 0) {
    const whom = `${failed} patient${failed === 1 ? '' : 's'}`;
    throw new Error(
      `Handover could not be saved for ${whom}. Your shift has not been ended — please try again.`,
    );
  }
  return waits;
}

async function endShift({ shift }: HandoverDraft): Promise<boolean> {
  const { shiftDate, shiftType } = shift;
  try {
    const { value, waits } = await watchQueuedWrites(() =>
      nurseWardAssignmentService.endMyShift({ shiftDate, shiftType: shiftType ?? undefined }),
    );
    return !waits && isRecord(value);
  } catch {
    return false;
  }
}

/**
 * Hands the shift over, and ends it. Her shift goes on as long as the server does not have the handover: until
 * somebody has received it, the patients are hers.
 */
export async function submitHandover(draft: HandoverDraft): Promise<HandoverOutcome> {
  const hasPatients = patientsToHandOver(draft.shift.beds).known.length > 0;
  if (hasPatients && (await giveOn(draft))) return { kind: 'waits' };
  if (await endShift(draft))
    return {
      kind: 'ended',
      message: hasPatients
        ? 'Handover submitted successfully! Shift ended.'
        : 'No patients to hand over. Shift ended.',
    };
  return {
    kind: 'open',
    message: hasPatients
      ? 'Handover submitted, but your shift could not be ended. Ask the charge nurse to close it.'
      : 'No patients to hand over, and your shift could not be ended. Please try again.',
  };
}
