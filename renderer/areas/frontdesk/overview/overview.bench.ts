/*
 * Measures in a real Chromium how long signing in and switching views take, against built pages
 * and a test world with the large sample. Both measures share begin and end, which fill and clear
 * the browser, the world and a temporary build folder held in module variables. Each run returns
 * milliseconds; begin must have finished before a page can be opened.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { ensureChromium } from '#tools/lib/chromium';
import type { Measure } from '#tools/lib/measures';
import { type OpenApplication, openApplication } from '#tools/lib/openApplication';
import { buildPages } from '#tools/lib/pagesBuild';

const distPath = mkdtempSync(join(tmpdir(), 'velto-desk-'));
let browser: Browser | undefined;
let world: TestWorld | undefined;

async function begin(): Promise<void> {
  // The browser launch and the page build don't depend on each other, so they run side by side;
  // the destructuring keeps the browser and drops the build's result.
  [browser] = await Promise.all([
    ensureChromium().then(executablePath => chromium.launch({ executablePath })),
    buildPages({ outDir: distPath, pages: ['admin-auth', 'admin', 'support-chat-frame'], unfinished: true }),
  ]);
  world = await openWorld({ sample: 'large' });
}

async function end(): Promise<void> {
  // The optional calls let the clearing up work even when begin stopped before the browser or the
  // world was there.
  await browser?.close();
  await world?.close();
  rmSync(distPath, { recursive: true, force: true, maxRetries: 5 });
}

const open = (page: 'admin-auth' | 'admin', as?: string): Promise<OpenApplication> =>
  openApplication(browser!, { distPath, world: world!, page, as });

/** From the click on "Sign in" until the worklist can be used and the figures stand. */
async function signIn(): Promise<number> {
  const { page, close } = await open('admin-auth');
  await page.getByLabel('Email or username').fill('frontdesk');
  await page.getByLabel('Password', { exact: true }).fill(SAMPLE_PASSWORD);
  // The clock starts after the form is filled, so opening the page and typing are left out of the
  // time.
  const start = performance.now();
  await page.getByRole('button', { name: 'Sign in', exact: true }).click();
  await Promise.all([
    page.locator('table[aria-label=Worklist]').waitFor(),
    page.locator('.ui-tile', { hasText: 'yesterday' }).first().waitFor(),
  ]);
  const taken = performance.now() - start;
  await close();
  return taken;
}

/**
 * Opened once before the runs and used again by each of them, so opening the page is not part of
 * the measured switch.
 */
let atWork: OpenApplication | undefined;

/** The slower of the ways there and back, until the view stands; what the server has to say comes after. */
async function switchViews(): Promise<number> {
  const { page } = atWork!;
  const goTo = (entry: string, heading: string) =>
    page.evaluate(
      async ([name, text]) => {
        // Click and clock both live inside the page, which keeps the round trip between test
        // process and browser out of the result.
        const button = [...document.querySelectorAll('button')].find(each => each.textContent === name);
        const start = performance.now();
        button?.click();
        const isThere = () =>
          [...document.querySelectorAll('main :is(h1, h3)')].some(each => each.textContent === text);
        // Looks once per animation frame, so the time is exact to about a frame.
        while (!isThere()) await new Promise(requestAnimationFrame);
        return performance.now() - start;
      },
      [entry, heading] as const,
    );
  // The array is evaluated in order: first to the appointments, then back. With 40 and 65 ms the
  // run reports 65.
  const times = [await goTo('Appointments', 'Appointments'), await goTo('Dashboard', 'Worklist')];
  // Waits outside the measured time, so that the next run starts from a dashboard whose worklist
  // is there.
  await page.locator('table[aria-label=Worklist]').waitFor();
  return Math.max(...times);
}

export const dashboardAfterSignIn: Measure = {
  name: 'The dashboard is usable after signing in, 20,000 patients',
  limit: 700,
  before: begin,
  run: signIn,
  after: end,
};

export const switchOfViews: Measure = {
  name: 'Switching between dashboard and appointments',
  limit: 100,
  async before() {
    await begin();
    atWork = await open('admin', 'frontdesk');
    await atWork.page.locator('table[aria-label=Worklist]').waitFor();
  },
  run: switchViews,
  async after() {
    await atWork?.close();
    await end();
  },
};
