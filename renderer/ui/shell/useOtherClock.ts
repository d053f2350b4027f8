import { useSyncExternalStore } from 'react';
import { clocksApart } from '#core/display/facilityTime';
import { followHospitalClock, hospitalZone } from '#core/session/sessionStore';
import { useMinute } from '../data/useMinute';

/** What to say where this computer is set to another time zone than the hospital: the times on its pages are not those on the wall. */
export function useOtherClock(): string {
  useMinute();
  const times = clocksApart(useSyncExternalStore(followHospitalClock, hospitalZone));
  return times
    ? `This computer shows ${times.here}, and the hospital's clock ${times.there}: its time zone is wrong, and most times on this page are by it`
    : '';
}
