import { counted } from '#core/display/counts';
import { statusOf } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, type Fields, isRecord, listOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import type { ShiftBed } from '../services/activeShift';
import { handoverService } from '../services/handoverService';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { type HandoverDraft, patientsToHandOver, shiftHandoverOf, singleHandoverOf } from './handoverRules';

export type HandoverOutcome =
  /** Her shift has ended; `told` says of what. */
  | { kind: 'ended'; message: string; notAdded?: string }
  /** The server has the handover, but not the end of her shift. */
  | { kind: 'open'; message: string }
  /** It waits on this device, and nobody has received it. */
  | { kind: 'waits'; notAdded?: string };

/** Some patients have been given on, others not. The former must not be told of again, nor to somebody else. */
export class PartlyHandedOver extends Error {
  constructor(
    message: string,
    readonly given: readonly string[],
  ) {
    super(message);
  }
}

const isThereAlready = (error: unknown) => statusOf(error) === 409 || /409/.test(apiErrorMessage(error, ''));

interface GivenOn {
  /** Something only waits on this device. */
  waits: boolean;
  /** Handed over before, so that the server took nothing of what was written about them now. */
  notAdded?: readonly ShiftBed[];
}

const SHIFT_MS = 8 * 3_600_000;

/** What she has handed over in this shift and still waits on this device, the oldest first. */
async function waitingHandovers(handoverFrom: string, at = serverNow()): Promise<Fields[]> {
  const { changes } = await waitingWrites();
  return changes.flatMap(({ collection, userId, refused, sent }): Fields[] => {
    const isOwn = collection === 'handover' && userId === handoverFrom && !refused;
    return isOwn && sent && at.getTime() - sent.at < SHIFT_MS ? [sent.body] : [];
  });
}

/** To whom she has handed over, though it waits here. */
export const waitingNurse = async (handoverFrom: string): Promise<string | null> =>
  asText((await waitingHandovers(handoverFrom)).findLast(body => body.handoverTo)?.handoverTo) || null;

/** The patients who wait here for the nurse to whom they are given. */
async function waitingPatients({
  handoverFrom,
  handoverTo,
  at,
}: HandoverDraft): Promise<ReadonlySet<unknown>> {
  const own = (await waitingHandovers(handoverFrom, new Date(at))).filter(
    body => body.handoverTo === handoverTo,
  );
  return new Set(own.flatMap(body => [body, ...listOf(body.patientHandovers)]).map(each => each.patientId));
}

/** Gives the patients on: as one handover, else one by one. */
async function giveOn(draft: HandoverDraft): Promise<GivenOn> {
  const { given = [] } = draft;
  const all = patientsToHandOver(draft.shift.beds).known.filter(bed => !given.includes(bed.patientId));
  if (all.length === 0) return { waits: false };
  // Sent a second time it would be refused, and she would read that it was not saved.
  const waiting = await waitingPatients(draft);
  const known = all.filter(bed => !waiting.has(bed.patientId));
  const hasWaiting = known.length < all.length;
  const isNoted = (bed: ShiftBed) => Boolean(draft.notes[bed.patientId]?.trim());
  const unsent = all.filter(bed => waiting.has(bed.patientId) && isNoted(bed));
  if (known.length === 0) return { waits: true, notAdded: unsent };
  const batch = given.length === 0 && shiftHandoverOf(draft, known);
  if (batch) {
    try {
      const { waits } = await watchQueuedWrites(() => handoverService.createBatch(batch));
      // Nobody has received those that still wait here.
      return { waits: waits || hasWaiting, notAdded: unsent };
    } catch {
      // The server may still take them one by one.
    }
  }
  const { value: answers, waits } = await watchQueuedWrites(() =>
    Promise.allSettled(known.map(bed => handoverService.create(singleHandoverOf(draft, bed)))),
  );
  const of = (isMeant: (answer: PromiseSettledResult<unknown>) => boolean) =>
    known.filter((_, at) => isMeant(answers[at]!));
  const failed = of(each => each.status === 'rejected' && !isThereAlready(each.reason)).length;
  if (failed > 0) {
    const whom = counted(failed, 'patient');
    throw new PartlyHandedOver(
      `Handover could not be saved for ${whom}. Your shift has not been ended — please try again.`,
      // What waits on this device nobody has received.
      waits ? given : [...given, ...of(each => each.status === 'fulfilled').map(bed => bed.patientId)],
    );
  }
  const before = of(each => each.status === 'rejected');
  return { waits: waits || hasWaiting, notAdded: [...unsent, ...before.filter(isNoted)] };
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
  const { waits, notAdded = [] } = hasPatients ? await giveOn(draft) : { waits: false };
  const told = notAdded.length > 0 && {
    notAdded: `Handed over before, so your new notes were not added: ${notAdded.map(bed => bed.patientName).join(', ')}. Tell the incoming nurse yourself.`,
  };
  if (waits) return { kind: 'waits', ...told };
  if (await endShift(draft))
    return {
      kind: 'ended',
      ...told,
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
