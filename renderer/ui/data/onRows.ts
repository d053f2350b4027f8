/** Nobody who has not moved the pointer for so long is about to press. */
export const STILL_MS = 10_000;

/** Tells whether somebody is at work in the rows of a list, where nothing may move; ends with what it returns. */
export function followRows(tell: (isAtWork: boolean) => void): () => void {
  let isAtWork = false;
  let timer = 0;
  const say = (next: boolean) => {
    if (next === isAtWork) return;
    isAtWork = next;
    tell(next);
  };
  const onMove = ({ target }: Event) => {
    clearTimeout(timer);
    const isOnRows = target instanceof Element && target.closest('[data-rows]') !== null;
    if (isOnRows) timer = window.setTimeout(say, STILL_MS, false);
    say(isOnRows);
  };
  window.addEventListener('pointermove', onMove);
  return () => {
    clearTimeout(timer);
    window.removeEventListener('pointermove', onMove);
  };
}
