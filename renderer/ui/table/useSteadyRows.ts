import { type PointerEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { isInMenu, STILL_MS } from '../data/onRows';
import { isOwnAct } from '../data/ownActs';

/** The rows as they stood, each with its newest content; who has come since stands below. */
export function steadyRows<Row>(
  held: readonly Row[],
  rows: readonly Row[],
  keyOf: (row: Row) => string,
): { shown: readonly Row[]; gone: ReadonlySet<string> } {
  const newest = new Map(rows.map(row => [keyOf(row), row]));
  const known = new Set(held.map(keyOf));
  return {
    shown: [...held.map(row => newest.get(keyOf(row)) ?? row), ...rows.filter(row => !known.has(keyOf(row)))],
    gone: new Set([...known].filter(key => !newest.has(key))),
  };
}

/** Undefined where rows can't be told apart: they can't keep a place either. */
function orderOf<Row>(rows: readonly Row[], keyOf: (row: Row) => string): string | undefined {
  const keys = new Set(rows.map(keyOf));
  return keys.size === rows.length && !keys.has('') ? [...keys].join() : undefined;
}

interface Held<Row> {
  /** As they stand on the screen. */
  rows: readonly Row[];
  /** Who stood there when the pointer came, and whether they were in danger. */
  seen: ReadonlyMap<string, boolean>;
  /** The newest order that came, whether the rows took it or not. */
  order: string;
  isGrowing: boolean;
  since: number;
  within: Element;
}

const NONE: readonly never[] = [];
const NOBODY: ReadonlySet<string> = new Set();

/**
 * Lists order themselves anew while people work in them, and a press meant for one patient would reach the next. So under
 * the pointer no row moves by itself: who comes stands below, and who leaves stays, but nobody may act on who is `gone`.
 * What somebody did here themselves falls into its place at once, unless rows are still on their way (`isGrowing`). Only what
 * they have ended (`isDone`) stays with the others until the pointer leaves: an answer may take until they point at the next row.
 */
export function useSteadyRows<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => string,
  isGrowing = false,
  isCritical: (row: Row) => unknown = () => false,
  isDone: (row: Row) => boolean = () => false,
) {
  const [held, setHeld] = useState<Held<Row>>();
  const letGo = () => setHeld(undefined);
  const seenIn = (all: readonly Row[]) => new Map(all.map(row => [keyOf(row), Boolean(isCritical(row))]));

  const order = useMemo(() => orderOf(rows, keyOf), [rows, keyOf]);
  const orderedAt = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time of each new order
  useEffect(() => {
    orderedAt.current = performance.now();
  }, [order]);

  const hold = (event: PointerEvent) => {
    if (held || !order) return;
    const [since, within] = [orderedAt.current, event.currentTarget];
    setHeld({ rows, seen: seenIn(rows), order, isGrowing, since, within });
  };
  const around = { onPointerEnter: hold, onPointerMove: hold, onPointerLeave: letGo };

  const before = held?.rows;
  const found = useMemo(() => before && steadyRows(before, rows, keyOf), [before, rows, keyOf]);
  const isMoved = found !== undefined && found.shown.map(keyOf).join() !== order;
  useLetGo(isMoved ? held?.within : undefined, letGo);

  const asTheyCome = { shown: rows, news: NONE, gone: NOBODY, letGo, around };
  if (!held || !found) return asTheyCome;
  if (!order) {
    letGo();
    return asTheyCome;
  }
  if (held.order !== order || held.isGrowing !== isGrowing) {
    const comesInParts = isGrowing || held.isGrowing;
    const { shown, gone } = found;
    const areSame = gone.size === 0 && shown.length === held.rows.length;
    const hasEnded = areSame && shown.some((row, at) => isDone(row) && !isDone(held.rows[at]!));
    if (!comesInParts && !hasEnded && isOwnAct(held.since)) {
      setHeld({ ...held, rows, seen: seenIn(rows), order, since: performance.now() });
      return asTheyCome;
    }
    const since = comesInParts ? performance.now() : held.since;
    const seen = comesInParts ? seenIn(found.shown) : held.seen;
    setHeld({ ...held, rows: found.shown, seen, order, isGrowing, since });
  }
  if (!isMoved) return asTheyCome;
  const isNews = (row: Row) => {
    const wasCritical = held.seen.get(keyOf(row));
    return !found.gone.has(keyOf(row)) && (wasCritical === undefined || (!wasCritical && isCritical(row)));
  };
  return { ...found, news: found.shown.filter(isNews), letGo, around };
}

/** Ends the hold of rows that wait for their place, once the pointer is elsewhere or lies still. */
function useLetGo(within: Element | undefined, letGo: () => void): void {
  const end = useEffectEvent(letGo);
  useEffect(() => {
    if (!within) return;
    let timer = 0;
    const wait = (event?: Event) => {
      clearTimeout(timer);
      // Where a row vanished from under the pointer, the list is not told that it left.
      if (event && !within.contains(event.target as Node) && !isInMenu(event.target)) end();
      else timer = window.setTimeout(end, STILL_MS);
    };
    wait();
    window.addEventListener('pointermove', wait);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointermove', wait);
    };
  }, [within]);
}
