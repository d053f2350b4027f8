import { useState } from 'react';
import type { LoadedState } from './useLoaded';

/**
 * True once each of them has come or failed, and from then on: what failed is asked for again and again. Lists that come one
 * after the other push each other's buttons away under somebody's pointer, so none is drawn before.
 */
export function useAllThere(
  ...states: readonly Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>[]
): boolean {
  const [isThere, setThere] = useState(false);
  if (!isThere && states.every(({ data, error, waiting }) => waiting || error || data !== undefined))
    setThere(true);
  return isThere;
}
