import { addDays } from '#core/kit/dates';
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

interface BookingPage {
  rows: TheatreBooking[];
  total?: number;
}

/** Some rows of a page, and how many there are then. */
export function onlyRows({ rows, total }: BookingPage, belongs: (row: TheatreBooking) => boolean) {
  const own = rows.filter(belongs);
  return {
    rows: own,
    total: total === undefined ? undefined : Math.max(0, total - (rows.length - own.length)),
  };
}

/** What waits for its hour is no history yet, although its day has begun. */
export const TO_COME = ['scheduled', 'confirmed'] as const;

/** What has begun this day and is over comes no more. */
export const OVER = ['completed', 'cancelled', 'aborted'] as const;

/** A page of a view without the requests in it. */
export const withoutRequests = (page: BookingPage, view?: BookingView, now = Date.now()) =>
  onlyRows(
    page,
    ({ status, scheduledStart }) =>
      !isRequest(status) &&
      !(view === 'upcoming' && (OVER as readonly string[]).includes(status)) &&
      !(
        view === 'history' &&
        (TO_COME as readonly string[]).includes(status) &&
        Date.parse(scheduledStart) > now
      ),
  );
