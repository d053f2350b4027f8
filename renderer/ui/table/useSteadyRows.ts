import { type FocusEvent, useState } from 'react';

/** The rows as they stood, each with its newest content; who has come since stands below. */
export function steadyRows<Row>(
  held: readonly Row[],
  rows: readonly Row[],
  keyOf: (row: Row) => string,
): { shown: Row[]; added: Row[]; gone: ReadonlySet<string> } {
  const newest = new Map(rows.map(row => [keyOf(row), row]));
  const known = new Set(held.map(keyOf));
  const added = rows.filter(row => !known.has(keyOf(row)));
  return {
    shown: [...held.map(row => newest.get(keyOf(row)) ?? row), ...added],
    added,
    gone: new Set([...known].filter(key => !newest.has(key))),
  };
}

/**
 * For a list that orders itself anew while people work in it: the rows keep their place as long as the pointer or the
 * keyboard is on them, or the press meant for one patient reaches the next. Say meanwhile who was `added`, and let nobody
 * act on who is `gone`.
 */
export function useSteadyRows<Row>(rows: readonly Row[], keyOf: (row: Row) => string) {
  const [held, setHeld] = useState<readonly Row[]>();
  const found = steadyRows(held ?? rows, rows, keyOf);
  const hold = () => setHeld(before => before ?? rows);
  const letGo = () => setHeld(undefined);
  return {
    ...found,
    /** For the element around the list. */
    around: {
      onPointerEnter: hold,
      onPointerLeave: letGo,
      onFocus: (event: FocusEvent) => {
        if (event.target.matches(':focus-visible')) hold();
      },
      onBlur: (event: FocusEvent) => {
        const { currentTarget, relatedTarget } = event;
        if (!currentTarget.contains(relatedTarget) && !currentTarget.matches(':hover')) letGo();
      },
    },
  };
}
