import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { type PageName, pageNames } from '#pages/pageTable';
import { openWorld } from '#servers/kit/testWorld';
import { chromiumArgs, ensureChromium } from './chromium.ts';
import { openApplication } from './openApplication.ts';
import { buildPages } from './pagesBuild.ts';
import { usualWorker } from './signedIn.ts';

const isDashboard = (page: PageName) => !page.endsWith('-auth') && page !== 'support-chat-frame';

/** Everybody's page, and who works there. */
export const workplaces: { page: PageName; as: string }[] = [
  ...pageNames.filter(isDashboard).map(page => ({ page, as: usualWorker(page) })),
  { page: 'admin', as: 'admin' },
];

export type BenchHospital = Awaited<ReturnType<typeof openBenchHospital>>;

/** The built application, a browser and a hospital of its own, where measures see what people wait for. */
export async function openBenchHospital(sample: 'large' | true = 'large', pages?: PageName[]) {
  const distPath = mkdtempSync(join(tmpdir(), 'velto-bench-'));
  await buildPages({ outDir: distPath, pages, unfinished: true });
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args: chromiumArgs });
  const world = await openWorld({ sample });
  return {
    distPath,
    world,
    open: (page: PageName, as?: string) => openApplication(browser, { distPath, world, page, as }),
    async close() {
      await browser.close();
      await world.close();
      rmSync(distPath, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export interface Traffic {
  requests: number;
  bytes: number;
}

/** Counts what a page asks its servers from now on, with the questions that browsers ask before. */
export async function trafficOf(page: Page): Promise<Traffic> {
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
export async function untilQuiet(traffic: Traffic): Promise<void> {
  for (let before = -1; before !== traffic.requests + traffic.bytes; await wait(3_000))
    before = traffic.requests + traffic.bytes;
}

/** Whether a heading stands and nothing in sight is a placeholder any more. */
function isUsable(): boolean {
  const isInSight = (each: Element) => each.getBoundingClientRect().top < innerHeight;
  const placeholders = [...document.querySelectorAll('[data-shell-main] .mantine-Skeleton-root')];
  return (
    Boolean(document.querySelector('[data-shell-main] :is(h1, h2, h3)')) && !placeholders.some(isInSight)
  );
}

export const untilUsable = (page: Page) => page.waitForFunction(isUsable);

/**
 * Has every document of a tab say by itself when it is usable: whoever asks from outside brings along scripts, which the
 * page has to read at its busiest moment.
 */
export async function usableByItself(page: Page): Promise<() => Promise<unknown>> {
  const word = 'usable now';
  await page.addInitScript(`{
    const isUsable = ${isUsable};
    const look = () => (isUsable() ? console.debug('${word}') : requestAnimationFrame(look));
    requestAnimationFrame(look);
  }`);
  return () => page.waitForEvent('console', message => message.text() === word);
}
