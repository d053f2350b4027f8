import { expect, test } from 'vitest';
import { BrokenPromise, Day } from './Day';

/**
 * Several people at work in a small hospital, each on a device of their own, with dead lines and lost answers between.
 * In the evening the hospital has to keep what `parts` promise.
 *
 * The same few days each time; `npm run long-day` tries new ones for as long as it is told, and shortens the one that
 * fails. VELTO_DAY_SEED repeats a day, VELTO_DAY_STEPS names the steps of it that are taken.
 */
const { VELTO_DAY_SEED: only, VELTO_DAY_STEPS: chosen, VELTO_DAY_SECONDS: time = '0' } = process.env;
const seconds = Number(time);
const USUAL = 3;
const STEPS = 150;

async function live(seed: number, steps: readonly number[]): Promise<Day> {
  const day = new Day(seed);
  await day.begin();
  try {
    for (const step of steps) await day.step(step);
    await day.end();
    return day;
  } finally {
    await day.close();
  }
}

const problemOf = (seed: number, steps: readonly number[]) =>
  live(seed, steps).then(
    () => undefined,
    (error: unknown) => error,
  );

/** Leaves out whatever the same promise is broken without: first halves, then single steps. */
async function shortest(seed: number, steps: readonly number[], promise: string): Promise<readonly number[]> {
  let left = steps;
  for (let size = Math.ceil(left.length / 2); ; size = Math.ceil(size / 2)) {
    for (let from = 0; from < left.length; ) {
      const fewer = [...left.slice(0, from), ...left.slice(from + size)];
      const problem = await problemOf(seed, fewer);
      if (problem instanceof BrokenPromise && problem.promise === promise) left = fewer;
      else from += size;
    }
    if (size === 1) return left;
  }
}

test('a day in the hospital keeps what it promises', { timeout: (seconds + 600) * 1000 }, async () => {
  const first = only ? Number(only) : seconds ? Math.floor(Math.random() * 2 ** 31) : 1;
  const all = chosen ? chosen.split(',').map(Number) : Array.from({ length: STEPS }, (_, step) => step);
  const end = performance.now() + seconds * 1000;
  let days = 0;
  let deeds = 0;
  do {
    const seed = first + days;
    try {
      const { written, story } = await live(seed, all);
      deeds += written;
      if (only) console.info(story.join('\n'));
    } catch (error) {
      if (!(error instanceof BrokenPromise)) throw error;
      if (chosen) console.error(error.story.join('\n'));
      if (chosen) throw error;
      const steps = await shortest(seed, all, error.promise);
      const last = await problemOf(seed, steps);
      const { story, message } = last instanceof BrokenPromise ? last : error;
      console.error(
        [`Repeat with VELTO_DAY_SEED=${seed} VELTO_DAY_STEPS=${steps}`, ...story, message].join('\n'),
      );
      throw error;
    }
    days++;
  } while (seconds ? performance.now() < end : !only && days < USUAL);
  console.info(`${days} days from seed ${first}, ${deeds} deeds`);
  expect(deeds).toBeGreaterThan(0);
});
