import type { ShiftSwap } from '../../services/rosterRecords';
import { isWaitingSwap } from '../../vocabularyOfRosters';

interface OwnShift {
  assignedNurseId: string;
}

/**
 * Everything by which records may name the signed-in person: rosters use the staff record, which a session does not
 * know, so the own shifts tell it.
 */
export const ownIdentifiers = (user: object, shifts: readonly OwnShift[]): string[] => {
  const { _id, id, userId, staffId } = user as Record<string, unknown>;
  const known = [_id, id, userId, staffId, ...shifts.map(shift => shift.assignedNurseId)];
  return [...new Set(known.filter((each): each is string => typeof each === 'string' && each !== ''))];
};

type Parties = Pick<ShiftSwap, 'requesterId' | 'counterpartyId' | 'status'> & {
  requesterSlot?: { shiftStart: string };
};

/** Nobody can take a shift any more that has begun. */
const isTooLate = (swap: Parties, now: Date) =>
  isWaitingSwap(swap) && Date.parse(swap.requesterSlot?.shiftStart ?? '') <= now.getTime();

/** Whoever has no shift at all can't have asked anybody to take one. */
const isOwnRequest = ({ requesterId }: Parties, own: readonly string[]) => own.includes(requesterId);

export interface SortedSwaps<Swap> {
  /** The person is asked, and has not answered. */
  toAnswer: Swap[];
  /** What they have asked for, and what became of it. */
  asked: Swap[];
  /** They have said yes to somebody, and a manager decides. */
  agreed: Swap[];
}

/** What a person has to do with each of their swaps. */
export function sortSwaps<Swap extends Parties>(
  swaps: readonly Swap[],
  own: readonly string[],
  now: Date,
): SortedSwaps<Swap> {
  const open = swaps.filter(swap => !isTooLate(swap, now));
  const asked = open.filter(swap => isOwnRequest(swap, own));
  const others = open.filter(swap => !isOwnRequest(swap, own));
  return {
    asked,
    toAnswer: others.filter(swap => swap.status === 'pending_counterparty'),
    agreed: others.filter(swap => swap.status !== 'pending_counterparty'),
  };
}

/** The request that waits for a shift, if any. */
export const waitingSwapOf = <Swap extends Pick<ShiftSwap, 'status' | 'requesterSlot'>>(
  slotId: string,
  asked: readonly Swap[],
): Swap | undefined => asked.find(swap => isWaitingSwap(swap) && swap.requesterSlot?._id === slotId);
