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

const READ_AT_ONCE = 100;
const MOST_READS = 50;

/**
 * One page of those bookings that belong into a list, with some of them behind all others. The server pages before that
 * is decided: in the evening its first pages hold nothing but what is over, so it is read on until the page is full.
 */
export async function pageWhere(
  read: (page: number, limit: number) => Promise<BookingPage>,
  { page, limit }: { page: number; limit: number },
  belongs: (row: TheatreBooking) => boolean,
  comesLast: (row: TheatreBooking) => boolean = () => false,
): Promise<BookingPage> {
  const seen = new Map<string, TheatreBooking>();
  let own: TheatreBooking[] = [];
  let first: TheatreBooking[] = [];
  let total: number | undefined;
  let isWhole = false;
  for (let at = 1; at <= MOST_READS && !isWhole && first.length <= page * limit; at++) {
    const found = await read(at, READ_AT_ONCE);
    const before = seen.size;
    for (const row of found.rows) seen.set(row._id, row);
    total = found.total ?? total;
    isWhole = seen.size === before || (total !== undefined && seen.size >= total);
    own = [...seen.values()].filter(belongs);
    first = own.filter(row => !comesLast(row));
  }
  return {
    rows: [...first, ...own.filter(comesLast)].slice((page - 1) * limit, page * limit),
    total: isWhole ? own.length : total && total - (seen.size - own.length),
  };
}

/** What waits for its hour is no history yet, although its day has begun. */
export const TO_COME = ['scheduled', 'confirmed'] as const;

/** What has begun this day and is over comes no more. */
export const OVER = ['completed', 'cancelled', 'aborted'] as const;
export const isOver = ({ status }: Pick<TheatreBooking, 'status'>): boolean =>
  (OVER as readonly string[]).includes(status);

/** Whether a booking stands in a view: requests stand in neither. */
export const belongsTo =
  (view?: BookingView, now = Date.now()) =>
  ({ status, scheduledStart }: TheatreBooking): boolean =>
    !isRequest(status) &&
    !(view === 'upcoming' && isOver({ status })) &&
    !(
      view === 'history' &&
      (TO_COME as readonly string[]).includes(status) &&
      Date.parse(scheduledStart) > now
    );
