import { useRef } from 'react';
import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import type { TheatreSlotRequest } from './theatreSlot';

export interface SlotEntry {
  _id: string;
  /** With its side: "Hernia repair · Left". */
  procedure: string;
  /** Told to the theatre where the request brings no notes of its own. */
  indication?: string;
}

interface TheatreSlotOptions extends ActionOptions<TheatreSlotRequest> {
  patientId: string;
  /** Writes the booking into the entry of the waiting list. */
  link: (entryId: string, bookingId: string) => Promise<unknown>;
}

/**
 * Requests a slot in theatre for an entry of a waiting list, then links the two. Where only the first half worked, the next
 * press does the second half alone: nobody is booked twice.
 */
export function useTheatreSlotRequest({ patientId, link, ...options }: TheatreSlotOptions) {
  const requested = useRef(new Map<string, string>());
  return useAction(async (entry: SlotEntry, slot: TheatreSlotRequest) => {
    const { theatreName: _, ...wishes } = slot;
    let bookingId = requested.current.get(entry._id);
    if (!bookingId) {
      const { booking } = await operatingTheatresService.requestBooking({
        ...wishes,
        notes: slot.notes || entry.indication || undefined,
        patientId,
        procedureNameSnapshot: entry.procedure,
      });
      bookingId = booking._id;
      requested.current.set(entry._id, bookingId);
    }
    if (bookingId) await link(entry._id, bookingId);
    requested.current.delete(entry._id);
    return slot;
  }, options);
}
