import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { type PageName, pageNames } from '#pages/pageTable';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { chromiumArgs, ensureChromium } from './lib/chromium.ts';
import type { Measure } from './lib/measures.ts';
import { type OpenApplication, openApplication } from './lib/openApplication.ts';
import { buildPages } from './lib/pagesBuild.ts';
import { usualWorker } from './lib/signedIn.ts';

const isDashboard = (page: PageName) => !page.endsWith('-auth') && page !== 'support-chat-frame';
const workplaces: { page: PageName; as: string }[] = [
  ...pageNames.filter(isDashboard).map(page => ({ page, as: usualWorker(page) })),
  { page: 'admin', as: 'admin' },
];

const distPath = mkdtempSync(join(tmpdir(), 'velto-workstations-'));
let browser: Browser | undefined;
let world: TestWorld | undefined;

const open = (page: PageName, as?: string): Promise<OpenApplication> =>
  openApplication(browser!, { distPath, world: world!, page, as });

export async function beforeAll(): Promise<void> {
  await buildPages({ outDir: distPath, unfinished: true });
  browser = await chromium.launch({ executablePath: await ensureChromium(), args: chromiumArgs });
  world = await openWorld({ sample: 'large' });
}

export async function afterAll(): Promise<void> {
  await browser?.close();
  await world?.close();
  rmSync(distPath, { recursive: true, force: true, maxRetries: 5 });
}

interface Traffic {
  requests: number;
  bytes: number;
}

/** Counts what a page asks its servers from now on, with the questions that browsers ask before. */
async function trafficOf(page: Page): Promise<Traffic> {
  const traffic = { requests: 0, bytes: 0 };
  const asked = new Set<string>();
  const network = await page.context().newCDPSession(page);
  network.on('Network.requestWillBeSent', ({ requestId, request }) => {
    if (!request.url.includes('/api/v1/')) return;
    asked.add(requestId);
    traffic.requests += 1;
  });
  network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (asked.has(requestId)) traffic.bytes += encodedDataLength;
  });
  await network.send('Network.enable');
  return traffic;
}

/** Until a page has asked for nothing and received nothing for a while. */
async function untilQuiet(traffic: Traffic): Promise<void> {
  for (let before = -1; before !== traffic.requests + traffic.bytes; await wait(3_000))
    before = traffic.requests + traffic.bytes;
}

let idleMinute: Promise<Map<string, Traffic>> | undefined;

/** All dashboards side by side, and nobody touches anything. */
async function countIdleMinute(): Promise<Map<string, Traffic>> {
  const counted = new Map<string, Traffic>();
  await Promise.all(
    workplaces.map(async ({ page, as }) => {
      const application = await open(page, as);
      const traffic = await trafficOf(application.page);
      await application.page.locator('[data-shell-main]').waitFor();
      await untilQuiet(traffic);
      const { requests, bytes } = traffic;
      await wait(60_000);
      counted.set(as, { requests: traffic.requests - requests, bytes: traffic.bytes - bytes });
      await application.close();
    }),
  );
  return counted;
}

const idle = ({ as }: { as: string }): Measure[] => {
  const counted = async () => {
    idleMinute ??= countIdleMinute();
    return (await idleMinute).get(as)!;
  };
  const name = `An idle minute, ${as}`;
  return [
    { name, unit: 'requests', limit: 35, runs: 1, run: async () => (await counted()).requests },
    { name, unit: 'KB', limit: 75, runs: 1, run: async () => (await counted()).bytes / 1000 },
  ];
};

/** Until a heading stands and nothing in sight is a placeholder any more. */
const untilUsable = (page: Page) =>
  page.waitForFunction(() => {
    const main = document.querySelector('[data-shell-main]');
    const isInSight = (each: Element) => each.getBoundingClientRect().top < innerHeight;
    const placeholders = [...document.querySelectorAll('[data-shell-main] .mantine-Skeleton-root')];
    return main?.querySelector('h1, h2, h3') && !placeholders.some(isInSight);
  });

const signingIn = ({ page: workplace, as }: { page: PageName; as: string }): Measure => ({
  name: `Usable after signing in, ${as}, 20,000 patients`,
  limit: 500,
  runs: 3,
  async run() {
    // The health authorities have accounts of their own, and a form for them.
    const { page, close } = await open(workplace === 'surveillance' ? workplace : 'admin-auth');
    await page.getByLabel('Email or username').fill(as);
    await page.getByLabel('Password', { exact: true }).fill(SAMPLE_PASSWORD);
    const start = performance.now();
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    await untilUsable(page);
    const taken = performance.now() - start;
    await close();
    return taken;
  },
});

/** All that a page's document names, before anybody has signed in. */
const startScripts = (page: PageName): Measure => ({
  name: `Scripts at the start of the page ${page}`,
  unit: 'KB',
  limit: 1250,
  runs: 1,
  run() {
    const text = readFileSync(join(distPath, page, 'index.html'), 'utf8');
    const files = new Set(text.match(/(?<=(?:src|href)=")[^"]+\.js(?=")/g));
    return [...files].reduce((sum, file) => sum + statSync(join(distPath, file)).size, 0) / 1000;
  },
});

export const workstations: Measure[] = [
  ...pageNames.map(startScripts),
  ...workplaces.flatMap(idle),
  ...workplaces.map(signingIn),
];
