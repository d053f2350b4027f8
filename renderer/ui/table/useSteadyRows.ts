import { type FocusEvent, useState } from 'react';

/** The rows as they stood, each with its newest content; who has come since stands below. */
export function steadyRows<Row>(
  held: readonly Row[],
  rows: readonly Row[],
  keyOf: (row: Row) => string,
): { shown: Row[]; gone: ReadonlySet<string> } {
  const newest = new Map(rows.map(row => [keyOf(row), row]));
  const known = new Set(held.map(keyOf));
  return {
    shown: [...held.map(row => newest.get(keyOf(row)) ?? row), ...rows.filter(row => !known.has(keyOf(row)))],
    gone: new Set([...known].filter(key => !newest.has(key))),
  };
}

/**
 * For a list that orders itself anew while people work in it: the rows keep their place as long as the pointer or the focus is
 * on them, or the press meant for one patient reaches the next. Whoever is `gone` meanwhile must not be acted on.
 */
export function useSteadyRows<Row>(rows: readonly Row[], keyOf: (row: Row) => string, isBusy = false) {
  const [held, setHeld] = useState<readonly Row[]>();
  const { shown, gone } = steadyRows(held ?? rows, rows, keyOf);
  const hold = () => setHeld(before => before ?? shown);
  const letGo = () => {
    if (!isBusy) setHeld(undefined);
  };
  return {
    shown,
    gone,
    /** For the element around the list. */
    around: {
      onPointerEnter: hold,
      onPointerLeave: letGo,
      onFocus: hold,
      onBlur: (event: FocusEvent) => {
        if (!event.currentTarget.contains(event.relatedTarget) && !event.currentTarget.matches(':hover'))
          letGo();
      },
    },
  };
}
