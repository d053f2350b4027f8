/*
 * Tries the offline queue's random test in parallel vitest processes and reports once all have
 * ended. The time limit or the seed travels in the environment; a seed replaces the limit and
 * leaves a single run, since the same schedule need not be repeated side by side.
 */
import { availableParallelism } from 'node:os';
import { CommandFailure } from './lib/CommandFailure.ts';
import { readOptions } from './lib/options.ts';
import { runTool } from './lib/tool.ts';

const USAGE = `npm run long-sync [-- --minutes 10] [--seed N]
    tries the offline queue in new random schedules for so long, on half of the processors;
    with a seed, repeats that one schedule`;
const TEST = 'renderer/core/offline/randomSync.test.ts';

export async function run(args: string[]): Promise<void> {
  const { values } = readOptions(args, ['minutes', 'seed'], [], USAGE);
  const minutes = Number(values.minutes ?? 10);
  // NaN fails this comparison too, so `--minutes abc` shows the usage just as 0 does.
  if (!(minutes > 0)) throw new CommandFailure(USAGE);
  const env: Record<string, string> = values.seed
    ? { VELTO_SYNC_SEED: values.seed }
    : { VELTO_SYNC_SECONDS: String(minutes * 60) };
  env.NO_COLOR = '1';
  // At least one run remains on a single processor, where halving gives 0.
  const runs = values.seed ? 1 : Math.max(1, availableParallelism() >> 1);
  if (!values.seed) console.log(`${runs} runs side by side, for ${minutes} minutes ...`);

  const results = await Promise.all(
    Array.from({ length: runs }, () =>
      runTool('vitest', 'vitest', ['run', '--project', 'node', TEST], { env }),
    ),
  );
  for (const { ok, output } of results) {
    // Unlike a failure, a passing run shows only its summary line, even when a seed was given.
    console.log(ok ? (/^.*schedules from seed.*$/m.exec(output)?.[0] ?? output) : output);
  }
  if (results.some(({ ok }) => !ok)) throw new CommandFailure('A schedule failed; its seed stands above.');
}
