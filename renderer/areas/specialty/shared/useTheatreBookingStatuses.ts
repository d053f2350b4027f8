import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { BOOKINGS, operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { isOfflineError } from '#core/http/ApiError';
import { useLoaded } from '#ui/data/useLoaded';
import { liveStatusOf, type TheatreBookingLiveStatus } from './theatreSlot';

export type LiveStatuses = ReadonlyMap<string, TheatreBookingLiveStatus>;

const NONE: LiveStatuses = new Map();

async function statusesOf(
  ids: readonly string[],
  zone: string | undefined,
  signal: AbortSignal,
): Promise<LiveStatuses> {
  const found = await Promise.allSettled(ids.map(id => operatingTheatresService.getBookingById(id, signal)));
  const failed = found.find(each => each.status === 'rejected' && isOfflineError(each.reason));
  // Without a line nothing is known anew: what stands there stays.
  if (failed?.status === 'rejected' && found.every(each => each.status === 'rejected')) throw failed.reason;
  return new Map(
    found.flatMap((each, at) =>
      each.status === 'fulfilled' ? [[ids[at]!, liveStatusOf(each.value, zone)]] : [],
    ),
  );
}

/** How far the theatre is with each of these bookings; one that can't be read is left out. */
export function useTheatreBookingStatuses(ids: string): LiveStatuses {
  const zone = useRosterZone(ids !== '');
  const { data } = useLoaded({
    choice: [ids, zone],
    load: signal => statusesOf([...new Set(ids.split(',').filter(Boolean))], zone, signal),
    changes: [BOOKINGS],
    when: ids !== '',
  });
  return data ?? NONE;
}
