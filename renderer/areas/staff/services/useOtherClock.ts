import { useEffect, useState } from 'react';
import { clocksApart } from '#core/display/facilityTime';
import { getCurrentUser } from '#core/session/sessionStore';
import { useMinute } from '#ui/data/useMinute';
import { useRosterZone } from './useRosterClock';

/** What to say where this computer is set to another time zone than the hospital: it would name the wrong shift and doses. */
export function useOtherClock(): string {
  useMinute();
  // A page asks for its patients first.
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setDrawn(true), 3_000);
    return () => clearTimeout(timer);
  }, []);
  const zone = useRosterZone(isDrawn && getCurrentUser() !== null);
  const times = zone && clocksApart(zone);
  return times
    ? `This computer shows ${times.here}, and the hospital's clock ${times.there}: its time zone is wrong, and so may be the shift and the doses of now`
    : '';
}
