import { afterEach, beforeEach, expect, test, vi } from 'vitest';

beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test.each([
  { servers: 'quick', answers: Array(6).fill(80), isOver: 600 },
  { servers: 'quick but for one', answers: [80, 80, 80, 5000], isOver: 600 },
  { servers: 'slow', answers: Array(6).fill(1200), isOver: 3000 },
  { servers: 'slow since a moment ago', answers: [...Array(6).fill(80), 2000, 2000, 2000], isOver: 3500 },
  { servers: 'silent', answers: Array(6).fill(60_000), isOver: 3500 },
])('with servers that are $servers a page is awaited for $isOver ms', async ({ answers, isOver }) => {
  const { afterPatience, noteRead } = await import('./patience');
  for (const answer of answers) setTimeout(noteRead(), answer);
  const begun = performance.now();
  let took = 0;
  afterPatience(() => {
    took = performance.now() - begun;
  });
  vi.advanceTimersByTime(10_000);
  expect(took).toBeCloseTo(isOver, -1);
});
