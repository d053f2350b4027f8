/** Nobody who has not moved the pointer for so long is about to press. */
export const STILL_MS = 10_000;

/** A row's menu lies over the rows, and is no part of them: whoever chooses in it is still at work there. */
export const isInMenu = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[role="menu"]') !== null;

/** Tells in the rows of which list somebody is at work, where nothing may move, or in what else; ends with what it returns. */
export function followRows(tell: (rows: Element | undefined) => void, where = '[data-rows]'): () => void {
  let known: Element | undefined;
  let timer = 0;
  const say = (rows?: Element) => {
    if (rows === known) return;
    known = rows;
    tell(rows);
  };
  const rowsAt = (target: EventTarget | null) =>
    target instanceof Element ? (target.closest(where) ?? undefined) : undefined;
  const onMove = ({ target }: Event) => {
    clearTimeout(timer);
    const rows = isInMenu(target) ? known : rowsAt(target);
    if (rows) timer = window.setTimeout(say, STILL_MS);
    say(rows);
  };
  window.addEventListener('pointermove', onMove);
  return () => {
    clearTimeout(timer);
    window.removeEventListener('pointermove', onMove);
  };
}
