import type { TheatreBooking } from '../services/theatreBooking';

const RANKS = ['in_progress', 'confirmed', 'scheduled', 'completed'];
const rankOf = ({ status }: TheatreBooking) =>
  RANKS.includes(status) ? RANKS.indexOf(status) : RANKS.length;
const NOT_TODAY = ['cancelled', 'postponed', 'aborted', 'requested', 'under_review'];

/** Today's operations: what runs first, then what comes, by its time. */
export const casesOfDay = (bookings: readonly TheatreBooking[]): TheatreBooking[] =>
  bookings
    .filter(({ status }) => !NOT_TODAY.includes(status))
    .sort(
      (a, b) => rankOf(a) - rankOf(b) || (a.scheduledStart || '~').localeCompare(b.scheduledStart || '~'),
    );

/** A case that somebody ticks stays where it is: others may begin meanwhile and would push it away. */
export function heldInPlace(
  cases: readonly TheatreBooking[],
  held: { id: string; at: number } | undefined,
): TheatreBooking[] {
  const at = cases.findIndex(({ _id }) => _id === held?.id);
  if (!held || at < 0) return [...cases];
  return cases.toSpliced(at, 1).toSpliced(held.at, 0, cases[at]!);
}

/** The roster gave it to this nurse, or the booking names them. */
export const isOwnCase = (booking: TheatreBooking, userId: string, assigned: ReadonlySet<string>): boolean =>
  assigned.has(booking._id) || (userId !== '' && booking.nursingStaff.some(({ id }) => id === userId));

export const needsChecks = ({ status, nursePreOpReady }: TheatreBooking): boolean =>
  ['scheduled', 'confirmed'].includes(status) && !nursePreOpReady;
