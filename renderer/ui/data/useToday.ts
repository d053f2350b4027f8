import { useSyncExternalStore } from 'react';
import { today } from '#core/kit/dates';

function watchClock(tell: () => void): () => void {
  // No timer until midnight: a computer that sleeps meanwhile would wake up on the day before.
  const timer = setInterval(tell, 30_000);
  return () => clearInterval(timer);
}

/** Today as "YYYY-MM-DD" by the servers' clock, also on a page that stays open over midnight. */
export const useToday = (): string => useSyncExternalStore(watchClock, today);
