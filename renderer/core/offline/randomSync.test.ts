import { test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { device } from './testing/device';
import { Schedule } from './testing/Schedule';

/**
 * Whatever the application has confirmed to people must be on the server afterwards: once, in order, under the name
 * of its author.
 *
 * The same few schedules each time; `npm run long-sync` tries new ones for as long as it is told. VELTO_SYNC_SEED
 * repeats one schedule, VELTO_SYNC_SECONDS runs new ones for so long.
 */
const only = process.env.VELTO_SYNC_SEED;
const seconds = Number(process.env.VELTO_SYNC_SECONDS ?? 0);
/** A seed gives all but the speed of the machine, so what failed once may need a few tries to fail again. */
const USUAL = only ? 40 : 12;

async function runSchedule(seed: number): Promise<number> {
  const world = await openWorld();
  const schedule = new Schedule(seed, world, Boolean(only || seconds));
  await schedule.begin();
  const steps = 20 + schedule.dice.below(80);
  for (let step = 0; step < steps; step++) await schedule.step();
  await schedule.settle();
  await schedule.check();
  for (const page of schedule.pages) page.close();
  await device.clear();
  await world.close();
  return schedule.written;
}

test('what the application has confirmed is on the server once, in order and under its author', {
  timeout: (seconds + 120) * 1000,
}, async () => {
  const firstSeed = only ? Number(only) : seconds ? Math.floor(Math.random() * 2 ** 31) : 1;
  const end = performance.now() + seconds * 1000;
  let runs = 0;
  let writes = 0;
  do {
    const seed = only ? firstSeed : firstSeed + runs;
    try {
      writes += await runSchedule(seed);
    } catch (error) {
      console.error(`Repeat with VELTO_SYNC_SEED=${seed}`);
      throw error;
    }
    runs++;
  } while (seconds ? performance.now() < end : runs < USUAL);
  console.info(`${runs} schedules from seed ${firstSeed}, ${writes} writes`);
});
