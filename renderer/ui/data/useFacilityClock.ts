import { facilityNow } from '#core/display/facilityTime';
import { useMinute } from './useMinute';

/** The facility's day and time, also on a page that stays open over its midnight. */
export function useFacilityClock(zone?: string): ReturnType<typeof facilityNow> {
  useMinute();
  return facilityNow(zone);
}
