import { type Dispatch, type SetStateAction, useCallback, useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';

/** How lists were left, by name, for as long as the page lives. */
const kept = new Map<string, unknown>();

// The next person begins with lists of their own.
listen('velto:logout', () => kept.clear());

/** What was kept under a name; a value is kept by `keep`. */
export const keptValue = <Value>(name: string): Value | undefined => kept.get(name) as Value | undefined;
export const keep = (name: string, value: unknown): void => void kept.set(name, value);

/**
 * `useState` for what somebody chose on a screen: its tab, its period, its search. Whoever comes back finds it
 * as it was left: `const [tab, setTab] = useKept('patients.tab', 'all')`. Lists of one patient carry the
 * patient in their name. `asked` is what a link to the screen wants, and wins. Without a name nothing is kept.
 */
export function useKept<Value>(
  name: string | undefined,
  first: Value,
  asked?: Value,
): [Value, Dispatch<SetStateAction<Value>>] {
  const begin = () => asked ?? (name !== undefined && kept.has(name) ? (kept.get(name) as Value) : first);
  const [state, setState] = useState(() => ({ name, value: begin() }));
  const current = state.name === name ? state : { name, value: begin() };
  if (current !== state) setState(current);
  const { value } = current;
  useEffect(() => {
    if (name !== undefined) keep(name, value);
  }, [name, value]);
  const set = useCallback((next: SetStateAction<Value>) => {
    const from = (before: Value) =>
      typeof next === 'function' ? (next as (value: Value) => Value)(before) : next;
    setState(before => ({ ...before, value: from(before.value) }));
  }, []);
  return [value, set];
}
