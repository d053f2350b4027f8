import { useRosterZone } from '#areas/staff/services/useRosterClock';
import {
  BOOKINGS,
  operatingTheatresService,
  type TheatreBooking,
} from '#areas/theatre/services/operatingTheatresService';
import { isOfflineError } from '#core/http/ApiError';
import { useLoaded } from '#ui/data/useLoaded';
import { liveStatusOf, type TheatreBookingLiveStatus } from './theatreSlot';

export type LiveStatuses = ReadonlyMap<string, TheatreBookingLiveStatus>;

async function bookingsOf(
  ids: readonly string[],
  signal: AbortSignal,
): Promise<[id: string, TheatreBooking][]> {
  const found = await Promise.allSettled(ids.map(id => operatingTheatresService.getBookingById(id, signal)));
  const failed = found.find(each => each.status === 'rejected' && isOfflineError(each.reason));
  // Without a line nothing is known anew: what stands there stays.
  if (failed?.status === 'rejected' && found.every(each => each.status === 'rejected')) throw failed.reason;
  return found.flatMap((each, at) => (each.status === 'fulfilled' ? [[ids[at]!, each.value]] : []));
}

/** How far the theatre is with each of these bookings; one that can't be read is left out. */
export function useTheatreBookingStatuses(ids: string): LiveStatuses {
  const zone = useRosterZone(ids !== '');
  const { data = [] } = useLoaded({
    choice: [ids],
    load: signal => bookingsOf([...new Set(ids.split(',').filter(Boolean))], signal),
    changes: [BOOKINGS],
    when: ids !== '',
  });
  return new Map(data.map(([id, booking]) => [id, liveStatusOf(booking, zone)]));
}
