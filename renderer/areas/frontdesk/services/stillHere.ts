const HERE = ['checked_in', 'in_progress', 'paused'];
/** Whoever came without a booking is here from the first. */
const HERE_ON_FOOT = [...HERE, 'scheduled', 'pending'];
/** Whom nobody signed out has gone home by then. */
const LONGEST = 12 * 3_600_000;

export interface Stay {
  status: string;
  isWalkIn?: boolean;
  scheduledDate: string;
  checkedInAt?: unknown;
}

/** Whoever came before midnight and has not left yet still waits after it: they belong to the queue of the new day, too. */
export function isStillHere({ status, isWalkIn, scheduledDate, checkedInAt }: Stay, now: Date): boolean {
  const came = Date.parse(String(checkedInAt || scheduledDate));
  // Of whom nobody knows when they came nobody knows that they have gone.
  return (isWalkIn ? HERE_ON_FOOT : HERE).includes(status) && !(now.getTime() - came >= LONGEST);
}
