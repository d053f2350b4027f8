import { statSync } from 'node:fs';
import { check } from './check.ts';
import { CommandFailure } from './lib/CommandFailure.ts';
import { ensureChromium } from './lib/chromium.ts';
import { readOptions } from './lib/options.ts';
import { runTool } from './lib/tool.ts';

const USAGE = `npm test [-- FOLDER ...]
    every check and test, or those of some folders`;

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;

/** Says what a step is, and how long it took when it is done. */
async function step<T>(name: string, work: () => Promise<T>): Promise<T> {
  const start = performance.now();
  console.log(`${name} ...`);
  const result = await work();
  console.log(`${name}: ${((performance.now() - start) / 1000).toFixed(1)} s`);
  return result;
}

export async function run(args: string[]): Promise<void> {
  const { words } = readOptions(args, [], [], USAGE);
  const chromium = await ensureChromium();
  const problems = await step('Types, lint and format', () => check(words));
  if (problems) console.log(problems);
  // The tests run all the same: whoever reads this wants to know everything at once.
  // Vitest looks for the words anywhere in a path: "app" would find the appointments too.
  const places = words.map(word => (isFolder(word) ? word.replace(/\/*$/, '/') : word));
  const tests = await step('Tests', () =>
    runTool('vitest', 'vitest', ['run', ...places], {
      show: true,
      env: { VELTO_CHROMIUM: chromium, NODE_ENV: 'test' },
    }),
  );
  const failed = [...(problems ? ['types, lint or format'] : []), ...(tests.ok ? [] : ['tests'])];
  if (failed.length > 0) throw new CommandFailure(`Failed: ${failed.join(' and ')}. See above.`);
  console.log('Everything passed.');
}
