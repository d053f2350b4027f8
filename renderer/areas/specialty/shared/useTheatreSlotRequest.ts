import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import type { TheatreBooking } from '#areas/theatre/services/theatreBooking';
import { listen } from '#core/events/windowEvents';
import { isRefusal } from '#core/http/ApiError';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { isLiveBooking, type TheatreSlotRequest } from './theatreSlot';

export interface SlotEntry {
  _id: string;
  /** With its side: "Hernia repair · Left". */
  procedure: string;
  /** Told to the theatre where the request brings no notes of its own. */
  indication?: string;
}

/** Writes the booking into the entry of the waiting list. */
type Link = (entryId: string, bookingId: string) => Promise<unknown>;

interface TheatreSlotOptions extends ActionOptions<TheatreSlotRequest> {
  patientId: string;
  link: Link;
}

/** What was booked for an entry and is not noted on it yet, also after its panel was closed: nobody is booked twice. */
const unlinked = new Map<string, { wishes: string; bookingId: string }>();
listen('velto:logout', () => unlinked.clear());

/** Takes an operation out of the theatre's plan, unless it is out of it already, and tells what it was. */
export async function withdrawBooking(
  bookingId: string,
  reason: string,
): Promise<TheatreBooking | undefined> {
  const booking = await operatingTheatresService.getBookingById(bookingId).catch(error => {
    // It is gone: there is nothing to withdraw.
    if (isRefusal(error) && error.status === 404) return undefined;
    throw error;
  });
  if (isLiveBooking(booking?.status))
    await operatingTheatresService.cancelBooking(bookingId, reason, { noOffline: true });
  return booking;
}

/** Takes back all that the theatre has for an entry, also what could not be noted on it. */
export async function withdrawFor(entryId: string, bookingId: string, reason: string) {
  const half = unlinked.get(entryId);
  if (half) await withdrawBooking(half.bookingId, reason);
  unlinked.delete(entryId);
  return bookingId ? withdrawBooking(bookingId, reason) : undefined;
}

/** Books, then notes the booking on the entry. Where only the first half worked, the next try does the second half alone. */
export async function bookAndLink(
  entryId: string,
  wishes: object,
  book: () => Promise<string>,
  link: Link,
): Promise<void> {
  const text = JSON.stringify(wishes);
  const half = unlinked.get(entryId);
  let bookingId = half?.bookingId;
  if (half && half.wishes !== text) {
    await withdrawBooking(half.bookingId, 'Replaced by a corrected request');
    unlinked.delete(entryId);
    bookingId = undefined;
  }
  bookingId ??= await book();
  if (!bookingId) return;
  unlinked.set(entryId, { wishes: text, bookingId });
  await link(entryId, bookingId);
  unlinked.delete(entryId);
}

/** Requests a slot in theatre for an entry of a waiting list, then links the two. */
export function useTheatreSlotRequest({ patientId, link, ...options }: TheatreSlotOptions) {
  return useAction(async (entry: SlotEntry, slot: TheatreSlotRequest) => {
    const { theatreName: _, ...wishes } = slot;
    await bookAndLink(
      entry._id,
      wishes,
      async () => {
        const { booking, conflictWarning } = await operatingTheatresService.requestBooking({
          ...wishes,
          notes: slot.notes || entry.indication || undefined,
          patientId,
          procedureNameSnapshot: entry.procedure,
        });
        if (conflictWarning) Toast.warning(conflictWarning);
        return booking._id;
      },
      link,
    );
    return slot;
  }, options);
}
