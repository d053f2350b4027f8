/*
 * Repeats the day test in several vitest processes at once and gathers their output. Without a
 * seed, the runs share out half of the processors and each gets the same time limit; with one, a
 * single run repeats that day. The settings reach the test through environment variables, and one
 * failed run fails the command.
 */
import { availableParallelism } from 'node:os';
import { CommandFailure } from './lib/CommandFailure.ts';
import { readOptions } from './lib/options.ts';
import { runTool } from './lib/tool.ts';

const USAGE = `npm run long-day [-- --minutes 10] [--seed N [--steps 3,17]]
    simulates new days in the hospital for so long, on half of the processors; what fails is told in its
    fewest steps. With a seed, repeats that one day`;
const TEST = 'renderer/testing/day/day.test.ts';

export async function run(args: string[]): Promise<void> {
  const { values } = readOptions(args, ['minutes', 'seed', 'steps'], [], USAGE);
  const minutes = Number(values.minutes ?? 10);
  // Written as a negation so that NaN, from `--minutes abc`, is refused along with zero and
  // negative numbers.
  if (!(minutes > 0)) throw new CommandFailure(USAGE);
  const env: Record<string, string> = values.seed
    ? { VELTO_DAY_SEED: values.seed, ...(values.steps && { VELTO_DAY_STEPS: values.steps }) }
    : { VELTO_DAY_SECONDS: String(minutes * 60) };
  env.NO_COLOR = '1';
  // The shift halves and rounds down: 7 processors give 3 runs, and 1 would give 0, which `max`
  // raises to 1.
  const runs = values.seed ? 1 : Math.max(1, availableParallelism() >> 1);
  if (!values.seed) console.log(`${runs} runs side by side, for ${minutes} minutes ...`);

  const results = await Promise.all(
    Array.from({ length: runs }, () =>
      runTool('vitest', 'vitest', ['run', '--project', 'node', TEST], { env }),
    ),
  );
  // A passing run is cut down to its summary line, or shown whole if that is missing. Failures and
  // repeated days are printed in full.
  for (const { ok, output } of results)
    console.log(ok && !values.seed ? (/^.*days from seed.*$/m.exec(output)?.[0] ?? output) : output);
  if (results.some(({ ok }) => !ok))
    throw new CommandFailure('A promise was broken; the way to it stands above.');
}
