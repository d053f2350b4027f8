import { type FocusEvent, useEffect, useState } from 'react';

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

/** Nobody who has not moved the pointer for so long is about to press. */
const STILL_MS = 10_000;

/**
 * For a list whose rows come from several sources, or a part after the other: while some are on their way, those that are
 * there keep their place under the pointer, and the others stand below. Once it has left, all fall into order.
 */
export function useGrowingRows<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => string,
  isGrowing: boolean,
): {
  shown: readonly Row[];
  letGo: () => void;
  /** For the element around the rows. */
  around: { onPointerEnter: () => void; onPointerLeave: () => void };
} {
  const [held, setHeld] = useState<{ keys: readonly string[]; isGrowing: boolean }>();
  const letGo = () => setHeld(undefined);

  const isSettled = held !== undefined && !held.isGrowing;
  useEffect(() => {
    if (!isSettled) return;
    let timer = 0;
    const wait = () => {
      clearTimeout(timer);
      timer = window.setTimeout(() => setHeld(undefined), STILL_MS);
    };
    wait();
    window.addEventListener('pointermove', wait);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointermove', wait);
    };
  }, [isSettled]);

  const around = {
    onPointerEnter: () => isGrowing && setHeld({ keys: rows.map(keyOf), isGrowing }),
    onPointerLeave: letGo,
  };
  if (!held) return { shown: rows, letGo, around };

  const places = new Map(held.keys.map((key, place) => [key, place]));
  const added = rows.map(keyOf).filter(key => !places.has(key));
  if (added.length > 0 && !held.isGrowing) {
    // What comes later, such as what was just entered here, is looked for in its own place.
    letGo();
    return { shown: rows, letGo, around };
  }
  if (added.length > 0 || held.isGrowing !== isGrowing)
    setHeld({ keys: [...held.keys, ...added], isGrowing });
  const placeOf = (row: Row) => places.get(keyOf(row)) ?? places.size;
  return { shown: rows.toSorted((a, b) => placeOf(a) - placeOf(b)), letGo, around };
}
