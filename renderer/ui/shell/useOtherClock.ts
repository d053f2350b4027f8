import { useSyncExternalStore } from 'react';
import { clocksApart } from '#core/display/facilityTime';
import { followHospitalClock, hospitalZone } from '#core/session/sessionStore';
import { useMinute } from '../data/useMinute';

/** What to say where this computer is set to another time zone than the hospital: it would name the wrong shift and doses. */
export function useOtherClock(): string {
  useMinute();
  const times = clocksApart(useSyncExternalStore(followHospitalClock, hospitalZone));
  return times
    ? `This computer shows ${times.here}, and the hospital's clock ${times.there}: its time zone is wrong, and so may be the shift and the doses of now`
    : '';
}
