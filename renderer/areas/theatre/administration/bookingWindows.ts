import { addDays, timeNow } from '#core/kit/dates';
import { isRequest } from '../services/bookingStates';
import type { TheatreBooking } from '../services/theatreBooking';

export type BookingView = 'upcoming' | 'history';

/** The days of each view: today and a month ahead, or three months back. */
export const windowOf = (view: BookingView, today: string) =>
  view === 'upcoming' ? { from: today, to: addDays(today, 30) } : { from: addDays(today, -90), to: today };

/** What each view counts above its list. */
export const COUNTED_STATES: Readonly<Record<BookingView, readonly string[]>> = {
  upcoming: ['scheduled', 'confirmed', 'in_progress', 'postponed'],
  history: ['completed', 'cancelled', 'postponed', 'aborted'],
};

/** Asked for and not decided on: that stands under Requests. */
export const NOT_COUNTED = ['requested', 'under_review'] as const;

export const TO_COME = ['scheduled', 'confirmed'] as const;

/** What waits for its hour is no history yet, although its day has begun. */
export const isToCome = (
  { status, scheduledStart }: Pick<TheatreBooking, 'status' | 'scheduledStart'>,
  now = timeNow().getTime(),
): boolean => (TO_COME as readonly string[]).includes(status) && Date.parse(scheduledStart) > now;

/** What has begun this day and is over comes no more. */
export const OVER = ['completed', 'cancelled', 'aborted'] as const;
export const isOver = ({ status }: Pick<TheatreBooking, 'status'>): boolean =>
  (OVER as readonly string[]).includes(status);

/** Whether a booking stands in a view: requests stand in neither. */
export const belongsTo =
  (view?: BookingView, now = timeNow().getTime()) =>
  (booking: TheatreBooking): boolean =>
    !isRequest(booking.status) &&
    !(view === 'upcoming' && isOver(booking)) &&
    !(view === 'history' && isToCome(booking, now));
