import { useEffect, useState } from 'react';
import { afterPatience } from './patience';
import type { LoadedState } from './useLoaded';

type Awaited = Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>;

/** Whether each of them has come or failed, or isn't asked for. */
export const areAllThere = (...states: readonly Awaited[]): boolean =>
  states.every(({ data, error, waiting }) => waiting || error || data !== undefined);

/**
 * True once all of them are there, or have been awaited long enough, and from then on: what failed is asked for again and
 * again. Lists that come one after the other push each other's buttons away under somebody's pointer, so none is drawn before.
 */
export function useAllThere(...states: readonly Awaited[]): boolean {
  const [isThere, setThere] = useState(false);
  if (!isThere && areAllThere(...states)) setThere(true);
  useEffect(() => (isThere ? undefined : afterPatience(() => setThere(true))), [isThere]);
  return isThere;
}
