import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { READING_TIME } from '#ui/data/tellDone';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { bookAndLink, type Link, linkOrWithdraw } from './theatreRequests';
import type { TheatreSlotRequest } from './theatreSlot';

export interface SlotEntry {
  _id: string;
  /** With its side: "Hernia repair · Left". */
  procedure: string;
  /** Told to the theatre where the request brings no notes of its own. */
  indication?: string;
  /** What came to nothing before. */
  theatreBookingId?: string;
}

interface TheatreSlotOptions extends ActionOptions<TheatreSlotRequest> {
  patientId: string;
  link: Link;
}

export const STILL_POSTPONED =
  'The theatre still has the operation that was postponed. Ask its coordinator to cancel that one.';

/** Requests a slot in theatre for an entry of a waiting list, then links the two. */
export function useTheatreSlotRequest({ patientId, link, ...options }: TheatreSlotOptions) {
  return useAction(async (entry: SlotEntry, slot: TheatreSlotRequest) => {
    const { theatreName: _, ...wishes } = slot;
    const isReplaced = await bookAndLink(
      entry,
      wishes,
      async () => {
        const { booking, conflictWarning } = await operatingTheatresService.requestBooking({
          ...wishes,
          notes: slot.notes || entry.indication || undefined,
          patientId,
          procedureNameSnapshot: entry.procedure,
        });
        if (conflictWarning) Toast.warning(conflictWarning, READING_TIME);
        return booking._id;
      },
      linkOrWithdraw(link),
    );
    if (!isReplaced) Toast.warning(STILL_POSTPONED, READING_TIME);
    return slot;
  }, options);
}
