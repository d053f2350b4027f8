import { listen } from '#core/events/windowEvents';

/** A list follows a press in it at once, or after a write; a search or a choice beside it may take a server's time. */
const AT_ONCE = 500;
const ANSWERED = 15_000;

const last = {
  inRows: Number.NEGATIVE_INFINITY,
  elsewhere: Number.NEGATIVE_INFINITY,
  write: Number.NEGATIVE_INFINITY,
  answer: Number.NEGATIVE_INFINITY,
};

for (const type of ['click', 'input', 'keydown']) {
  globalThis.document?.addEventListener(
    type,
    ({ target }) => {
      const isInRows = target instanceof Element && target.closest('[data-rows]');
      last[isInRows ? 'inRows' : 'elsewhere'] = performance.now();
    },
    { capture: true, passive: true },
  );
}

// Live channels and the queue tell of changes in the same way, and those are somebody else's.
listen('velto:data-changed', () => {
  const now = performance.now();
  if (now - Math.max(last.inRows, last.elsewhere) < ANSWERED) last.write = now;
});

/**
 * What nobody had asked before is answered. Whoever types faster than the server answers gets several answers after the last
 * letter, and the last one is theirs, too.
 */
export function tellFirstAnswer(): void {
  last.answer = performance.now();
}

/** What changes after a refusal is what others have done: the next row may not take the place of the one that was pressed. */
export function tellRefused(): void {
  last.inRows = Number.NEGATIVE_INFINITY;
  last.elsewhere = Number.NEGATIVE_INFINITY;
  last.write = Number.NEGATIVE_INFINITY;
}

/** Whether a list that changes now does so because of what the person did here after `since`, and not by itself. */
export function isOwnAct(since: number): boolean {
  const now = performance.now();
  const holds = (at: number, time: number) => at > since && now - at < time;
  if (holds(last.answer, AT_ONCE)) return true;
  return holds(last.inRows, AT_ONCE) || holds(last.elsewhere, ANSWERED) || holds(last.write, ANSWERED);
}
