/** So long something waits for what stands above it: one slow server keeps back no whole page. */
const PATIENCE_MS = 600;
/** With a server that answers nothing at all the page is there all the same. */
export const MOST_MS = 3500;
/** What is shown often asks twice: for a list, and then for what belongs to it. */
const TURNS = 2.5;

/** The latest reads, by the time at which they began; those that are under way have no end yet. */
const reads: { began: number; ended?: number }[] = [];
/** No more than one view asks for: a line that was quick a minute ago may be slow now. */
const READS = 5;

/** To be called when something is asked for; what it returns, when that has come or failed. */
export function noteRead(): () => void {
  const read: (typeof reads)[number] = { began: performance.now() };
  reads.push(read);
  if (reads.length > READS) reads.shift();
  return () => {
    read.ended = performance.now();
  };
}

/** How long most of what was asked for last has taken, or takes already. */
function usualTime(): number {
  const now = performance.now();
  const times = reads.map(({ began, ended = now }) => ended - began).sort((a, b) => a - b);
  return times[Math.floor((times.length - 1) / 2)] ?? 0;
}

/**
 * Calls back once something has been awaited long enough, which is longer where all answers are slow: whatever is drawn before
 * them would be pushed away by each. Returns its undo.
 */
export function afterPatience(then: () => void, least = PATIENCE_MS): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const wait = (waited: number, until: number) => {
    timer = setTimeout(() => {
      const longer = Math.min(MOST_MS, usualTime() * TURNS);
      if (longer > until + 1) wait(until, longer);
      else then();
    }, until - waited);
  };
  wait(0, least);
  return () => clearTimeout(timer);
}
