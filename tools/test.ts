import { statSync } from 'node:fs';
import { check } from './check.ts';
import { CommandFailure } from './lib/CommandFailure.ts';
import { ensureChromium } from './lib/chromium.ts';
import { readOptions } from './lib/options.ts';
import { runTool } from './lib/tool.ts';

const USAGE = `npm test [-- FOLDER ...] [--changed] [--since COMMIT]
    every check and test, or those of some folders
    --changed  only tests that import what is not committed yet, or what came after --since COMMIT;
               journeys and what only a local server rests on are found by no import: run their folder`;

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;

const secondsSince = (start: number) => `${((performance.now() - start) / 1000).toFixed(1)} s`;

export async function run(args: string[]): Promise<void> {
  const { words, flags, values } = readOptions(args, ['since'], ['changed'], USAGE);
  const chromium = await ensureChromium();
  const start = performance.now();
  // Beside the tests: whoever reads this wants to know everything at once, and soon.
  const checking = check(words).then(problems => ({ problems, took: secondsSince(start) }));
  // Vitest looks for the words anywhere in a path: "app" would find the appointments too.
  const places = words.map(word => (isFolder(word) ? word.replace(/\/*$/, '/') : word));
  const since = values.since ?? (flags.has('changed') ? 'HEAD' : undefined);
  const only = since ? [`--changed=${since}`, '--passWithNoTests'] : [];
  const tests = await runTool('vitest', 'vitest', ['run', ...only, ...places], {
    show: true,
    env: { VELTO_CHROMIUM: chromium, NODE_ENV: 'test' },
  });
  console.log(`Tests: ${secondsSince(start)}`);
  const { problems, took } = await checking;
  console.log(`Types, lint and format: ${took}${problems && `\n${problems}`}`);
  const failed = [...(problems ? ['types, lint or format'] : []), ...(tests.ok ? [] : ['tests'])];
  if (failed.length > 0) throw new CommandFailure(`Failed: ${failed.join(' and ')}. See above.`);
  console.log('Everything passed.');
}
