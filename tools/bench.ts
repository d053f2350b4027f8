import { posix, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { CommandFailure } from './lib/CommandFailure.ts';
import { chromiumArgs, ensureChromium } from './lib/chromium.ts';
import { measuresOf, type Outcome, take } from './lib/measures.ts';
import { serveOneOffPage } from './lib/oneOffPage.ts';
import { readOptions } from './lib/options.ts';
import { startServersApart } from './lib/serversApart.ts';
import { claimFolder } from './lib/workFolder.ts';

const USAGE = `npm run bench [-- WORD ...] [--strict]
    takes the measures exported by *.bench.ts (in Node.js) and *.bench.tsx (in the browser);
    with words, only files with one of them in their path; --strict fails over a limit`;

interface Exports extends Record<string, unknown> {
  /** What all measures of a file share is opened before the first of them, and closed after the last. */
  beforeAll?: () => Promise<void>;
  afterAll?: () => Promise<void>;
}
const nodeFiles = import.meta.glob<Exports>(['../{app,renderer,servers}/**/*.bench.ts', './*.bench.ts']);
const browserFiles = Object.keys(import.meta.glob('../renderer/**/*.bench.tsx'));
const pathOf = (file: string) => posix.join('tools', file);

function tell({ name, unit, value, reference, limit, within }: Outcome): void {
  const amount = (each: number) =>
    `${each < 100 && !Number.isInteger(each) ? each.toFixed(1) : Math.round(each)} ${unit}`;
  const compared =
    reference === undefined
      ? `limit ${amount(limit)}`
      : `${(value / reference).toFixed(2)} times the reference's ${amount(reference)}, limit ${limit}`;
  console.log(`${within ? '  ' : '! '}${name.padEnd(58)} ${amount(value).padStart(12)}   ${compared}`);
}

/** Runs a file's measures in a page of their own and gives back what came out. */
async function takeInBrowser(file: string, servers: string): Promise<Outcome[]> {
  const path = pathOf(file);
  const served = await serveOneOffPage({
    title: path,
    production: true,
    code: `
      import { measuresOf, take } from '#tools/lib/measures';
      globalThis.veltoServers = ${JSON.stringify(servers)};
      const measures = measuresOf(await import(${JSON.stringify(resolve(path))}));
      globalThis.outcomes = (async () => {
        const outcomes = [];
        for (const measure of measures) outcomes.push(await take(measure));
        return outcomes;
      })();
    `,
  });
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args: chromiumArgs });
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    page.on('pageerror', error => console.error(`${path}: ${error.message}`));
    await page.goto(served.address);
    await page.waitForFunction(() => 'outcomes' in globalThis);
    return await page.evaluate(() => (globalThis as unknown as { outcomes: Promise<Outcome[]> }).outcomes);
  } finally {
    await browser.close();
    await served.close();
  }
}

export async function run(args: string[]): Promise<void> {
  const { flags, words } = readOptions(args, [], ['strict'], USAGE);
  const isAsked = (file: string) => words.length === 0 || words.some(word => pathOf(file).includes(word));
  // As in a hospital, they have a processor of their own and don't wait for whoever measures.
  const servers = await startServersApart(claimFolder('bench'), 1);
  const [address = ''] = servers.addresses;
  process.env.VELTO_SERVERS = address;
  const outcomes: Outcome[] = [];
  const keep = (outcome: Outcome) => {
    outcomes.push(outcome);
    tell(outcome);
  };
  // One file after the other: side by side they would measure each other.
  for (const [file, load] of Object.entries(nodeFiles).filter(([name]) => isAsked(name))) {
    console.log(pathOf(file));
    const { beforeAll, afterAll, ...measures } = await load();
    try {
      await beforeAll?.();
      for (const measure of measuresOf(measures)) keep(await take(measure));
    } finally {
      await afterAll?.();
    }
  }
  for (const file of browserFiles.filter(isAsked)) {
    console.log(pathOf(file));
    for (const outcome of await takeInBrowser(file, address)) keep(outcome);
  }
  await servers.close();
  if (outcomes.length === 0) throw new CommandFailure('There is no such measure.');
  const over = outcomes.filter(outcome => !outcome.within);
  if (over.length > 0) {
    const message = `Over the limit: ${over.map(outcome => outcome.name).join('; ')}`;
    if (flags.has('strict')) throw new CommandFailure(message);
    console.log(message);
  }
}
