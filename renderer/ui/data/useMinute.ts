import { useEffect, useMemo, useState } from 'react';
import { serverNow } from '#core/http/serverTime';

const MINUTE = 60_000;

const minute = () => Math.floor(serverNow().getTime() / MINUTE) * MINUTE;

/** The minute that it is by the servers' clock: what is due becomes late while a screen stays open. */
export function useMinute(): Date {
  const [now, setNow] = useState(minute);
  useEffect(() => {
    const timer = setInterval(() => setNow(minute()), 10_000);
    return () => clearInterval(timer);
  }, []);
  return useMemo(() => new Date(now), [now]);
}
