import { useState } from 'react';
import type { LoadedState } from './useLoaded';

/**
 * What a write has answered stands in the place of what was loaded until the next load, which knows what others have
 * changed since: `const [details, answered] = useAnswered(loaded)`, then `answered(await save())`.
 */
export function useAnswered<T>(loaded: Pick<LoadedState<T>, 'data'>): [T | undefined, (answer: T) => void] {
  const [answer, setAnswer] = useState<{ over: T | undefined; value: T }>();
  const isNewest = answer !== undefined && answer.over === loaded.data;
  return [isNewest ? answer.value : loaded.data, value => setAnswer({ over: loaded.data, value })];
}
