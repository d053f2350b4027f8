import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import type { TheatreBooking } from '#areas/theatre/services/theatreBooking';
import { listen } from '#core/events/windowEvents';
import { ApiError, isRefusal } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { isLiveBooking } from './theatreSlot';

/** Why a clinic takes a request back. */
export const WITHDRAWALS = {
  withdrawn: 'Withdrawn by the requesting department',
  corrected: 'Replaced by a corrected request',
  anew: 'Replaced by a new request',
  twice: 'The waiting list has another request for it',
  done: 'The clinic has operated already',
} as const;

/** Writes the booking into the entry of the waiting list. */
export type Link = (entryId: string, bookingId: string) => Promise<unknown>;

/** What was booked for an entry and is not noted on it yet, also after its panel was closed: nobody is booked twice. */
const unlinked = new Map<string, { wishes: string; bookingId: string }>();
listen('velto:logout', () => unlinked.clear());

/** As the theatre has it now; nothing where it is gone. */
export const bookingNow = (bookingId: string): Promise<TheatreBooking | undefined> =>
  operatingTheatresService.getBookingById(bookingId).catch(error => {
    if (isRefusal(error) && error.status === 404) return undefined;
    throw error;
  });

/** Takes an operation out of the theatre's plan, unless it is out of it already, and tells what it was. */
async function withdrawBooking(bookingId: string, reason: string): Promise<TheatreBooking | undefined> {
  const booking = await bookingNow(bookingId);
  // The screen may be older than the first cut.
  if (booking?.status === 'in_progress')
    throw new ApiError('This operation has begun in theatre. It can’t be withdrawn any more.');
  // A postponed one would be given a new day.
  if (isLiveBooking(booking?.status) || booking?.status === 'postponed')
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

/**
 * An entry that refuses the booking has another one by now, or is off the list: what was just asked for is taken back, or the
 * theatre would plan the same operation twice.
 */
export const linkOrWithdraw =
  (link: Link): Link =>
  async (entryId, bookingId) => {
    try {
      return await link(entryId, bookingId);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      await withdrawBooking(bookingId, WITHDRAWALS.twice);
      unlinked.delete(entryId);
      const message = `${apiErrorMessage(error).replace(/\.?$/, '.')} What you have just asked for was taken back.`;
      throw new ApiError(message, { ...(error as ApiError), data: { message } });
    }
  };

/** Before something new is booked: answers false where this person may not cancel what was put off. */
async function dropPostponed(bookingId: string): Promise<boolean> {
  const booking = await bookingNow(bookingId);
  if (isLiveBooking(booking?.status))
    throw new ApiError('The theatre has planned this operation again. Nothing more was booked.');
  if (booking?.status !== 'postponed') return true;
  try {
    await operatingTheatresService.cancelBooking(bookingId, WITHDRAWALS.anew, { noOffline: true });
    return true;
  } catch (error) {
    if (isRefusal(error)) return false;
    throw error;
  }
}

interface Listed {
  _id: string;
  /** What came to nothing, or was put off, before. */
  theatreBookingId?: string;
}

/**
 * Books, then notes the booking on the entry. Where only the first half worked, the next try does the second half alone.
 * Answers false where the theatre still has the one that was postponed.
 */
export async function bookAndLink(
  { _id: entryId, theatreBookingId: former }: Listed,
  wishes: object,
  book: () => Promise<string>,
  link: Link,
): Promise<boolean> {
  const text = JSON.stringify(wishes);
  const half = unlinked.get(entryId);
  let bookingId = half?.bookingId;
  if (half && half.wishes !== text) {
    await withdrawBooking(half.bookingId, WITHDRAWALS.corrected);
    unlinked.delete(entryId);
    bookingId = undefined;
  }
  const isAlone = !former || former === bookingId || (await dropPostponed(former));
  bookingId ??= await book();
  if (!bookingId) return isAlone;
  unlinked.set(entryId, { wishes: text, bookingId });
  await link(entryId, bookingId);
  unlinked.delete(entryId);
  return isAlone;
}
