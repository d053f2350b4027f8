import { waitingWrites } from '#core/http/waitingWrites';
import { asText, firstOf } from '#core/kit/answers';
import { discardQueuedWrites } from '#core/offline/database';
import type { Bed } from './bed';
import type { InpatientTransfer } from './bedRecords';
import { moving } from './placeChanges';

/** A bed that somebody was given on this device, which its server has not heard of yet. */
interface Placement {
  /** The write that waits, for taking it back. */
  waitingKey: string;
  patientId: string;
  patientName: string;
  patientCondition: string;
}

interface Waiting {
  byBed: ReadonlyMap<string, Placement>;
  /** Admissions whose end waits here. */
  ending: ReadonlySet<string>;
  /** Patients for whom somebody here has asked for a bed. */
  asked: ReadonlySet<string>;
}

async function waitingHere(): Promise<Waiting> {
  const byBed = new Map<string, Placement>();
  const ending = new Set<string>();
  const asked = new Set<string>();
  const { changes } = await waitingWrites();
  for (const { source, kind, collection, fields, id, key, refused } of changes) {
    if (source !== 'ehr' || refused) continue;
    if (kind === 'changed' && collection === 'admissions' && 'dischargeOutcome' in fields) ending.add(id);
    if (kind === 'new' && fields.requestType === 'admission') asked.add(asText(fields.patientId));
    const isApproval = kind === 'changed' && collection === 'transfers' && fields.status === 'approved';
    if (!isApproval && (kind !== 'new' || fields.isRequest === true)) continue;
    const bedId = asText(firstOf(fields.toBedId, fields.bedId));
    if (!bedId || !['admissions', 'transfers', 'allocations'].includes(collection)) continue;
    byBed.set(bedId, {
      waitingKey: key,
      patientId: asText(fields.patientId),
      patientName: asText(fields.patientName),
      patientCondition: asText(fields.condition),
    });
  }
  return { byBed, ending, asked };
}

/**
 * Beds as they will be once this device has sent what waits: whoever was placed offline stands in their bed,
 * marked, and nobody is offered it. What the server knows by now wins, since nothing is kept besides the queue.
 */
export async function withWaitingPlacements(beds: readonly Bed[]): Promise<Bed[]> {
  const { byBed, ending } = await waitingHere();
  if (byBed.size === 0 && ending.size === 0) return [...beds];
  const placed = new Set([...byBed.values()].map(({ patientId }) => patientId).filter(Boolean));
  return beds.map(bed => {
    const placement = byBed.get(bed.id);
    if (placement && bed.status !== 'occupied')
      return { ...bed, ...placement, status: 'occupied', admissionId: '', admittedAt: '', _isLocal: true };
    const isLeaving = ending.has(bed.admissionId) || (placed.has(bed.patientId) && !placement);
    // The bed stays taken for everybody until the server knows.
    return isLeaving ? { ...bed, isLeaving, _isLocal: true } : bed;
  });
}

/** Requests as they will be once this device has sent what was decided here: nobody decides a second time. */
export async function withWaitingDecisions(
  transfers: readonly InpatientTransfer[],
): Promise<InpatientTransfer[]> {
  const { byRecord } = await waitingWrites();
  return transfers.map(transfer => {
    const decided = byRecord
      .get(transfer.id)
      ?.findLast(change => change.collection === 'transfers' && !change.refused && change.fields.status);
    return decided ? { ...transfer, status: asText(decided.fields.status), _isLocal: true } : transfer;
  });
}

/** Whether a request for a bed for this patient still waits on this device. */
export const isRequestWaiting = async (patientId: string): Promise<boolean> =>
  (await waitingHere()).asked.has(patientId);

/** Whether somebody gave this patient a bed on this device, and no server has heard of it yet. */
export const isPlacementWaiting = async (patientId: string): Promise<boolean> =>
  [...(await waitingHere()).byBed.values()].some(placement => placement.patientId === patientId);

/** Whether anybody was given a bed on this device that no server has heard of. */
export const isAnyPlacementWaiting = async (): Promise<boolean> => (await waitingHere()).byBed.size > 0;

/** Gives up an admission or transfer that no server has heard of. */
export const takeBackPlacement = (waitingKey: string): Promise<unknown> =>
  moving(discardQueuedWrites(row => row.idempotencyKey === waitingKey));
