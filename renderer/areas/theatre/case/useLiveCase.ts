/*
 * Turns news of the theatre board, and a timer of one minute, into change events for bookings and
 * their parts, so that what was loaded from these is loaded again.
 */
import { emitDataChanged } from '#core/events/dataChanged';
import type { Fields } from '#core/kit/answers';
import { useLive } from '#ui/data/useLive';
import { BOOKINGS, PARTS } from '../services/operatingTheatresService';
import { theatreBoardNews } from '../services/theatreBoardNews';

const WRITTEN = [BOOKINGS, ...Object.values(PARTS)];

/** Several people write down one operation: what a colleague adds shows at once. */
export function useLiveCase(bookingId: string): void {
  // News that names no booking may concern this one, so it refreshes too.
  const hear = ({ bookingId: changed }: Fields, refresh: () => void) => {
    if (!changed || changed === bookingId) refresh();
  };
  useLive(theatreBoardNews, {
    refresh: () => emitDataChanged(WRITTEN, 'update'),
    on: { 'booking-update': hear, 'blocker-update': hear, 'timestamp-update': hear },
    every: 60_000,
  });
}
