import { useEffect, useState } from 'react';
import { afterPatience, MOST_MS } from './patience';
import type { LoadedState } from './useLoaded';

type Awaited = Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>;

/** Whether each of them has come or failed, or isn't asked for. */
export const areAllThere = (...states: readonly Awaited[]): boolean =>
  states.every(({ data, error, waiting }) => waiting || error || data !== undefined);

/**
 * True once all of them have come or failed, however long that takes, and from then on: for what is of less use than what it
 * waits for, which may be a long list or a short one.
 */
export function useAllAwaited(...states: readonly Awaited[]): boolean {
  const [isThere, setThere] = useState(false);
  if (!isThere && areAllThere(...states)) setThere(true);
  return isThere;
}

function useAwaited(states: readonly Awaited[], least?: number): boolean {
  const isThere = useAllAwaited(...states);
  const [isLate, setLate] = useState(false);
  const isOver = isThere || isLate;
  useEffect(() => (isOver ? undefined : afterPatience(() => setLate(true), least)), [isOver, least]);
  return isOver;
}

/**
 * True once all of them are there, or have been awaited long enough, and from then on: what failed is asked for again and
 * again. Lists that come one after the other push each other's buttons away under somebody's pointer, so none is drawn before.
 */
export const useAllThere = (...states: readonly Awaited[]): boolean => useAwaited(states);

/** The same for sources that make one list: what comes late stands between the rows of the others, and moves them all. */
export const useAllMixed = (...states: readonly Awaited[]): boolean => useAwaited(states, MOST_MS);
