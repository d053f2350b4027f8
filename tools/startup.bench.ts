import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { type BrowserHost, serveForBrowser } from '#app/runtime/browserServer';
import { check } from './check.ts';
import { ensureChromium } from './lib/chromium.ts';
import type { Measure } from './lib/measures.ts';
import { serveOneOffPage } from './lib/oneOffPage.ts';
import { buildPages } from './lib/pagesBuild.ts';
import type { StaticServer } from './lib/staticServer.ts';

const folder = mkdtempSync(join(tmpdir(), 'velto-bench-'));

let browser: Browser;
let host: BrowserHost;
let empty: StaticServer;

/** A sign-in page can be used once there is a field to type in; the empty page once it shows its button. */
async function untilPainted(address: string, selector: string): Promise<number> {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  const page = await context.newPage();
  const start = performance.now();
  await page.goto(address, { waitUntil: 'commit' });
  await page.waitForSelector(selector);
  const taken = performance.now() - start;
  await context.close();
  return taken;
}

export const signInPage: Measure = {
  name: 'Opening the sign-in page until it is usable',
  limit: 1.3,
  runs: 11,
  async before() {
    const distPath = join(folder, 'dist');
    await buildPages({ outDir: distPath });
    const settings = { apiBaseUrl: `${process.env.VELTO_SERVERS}/main/ehr/api/v1` };
    host = await serveForBrowser({ distPath, userData: join(folder, 'profile'), settings, port: 0 });
    empty = await serveOneOffPage({
      title: 'Empty page with the same libraries',
      production: true,
      code: `
        import { Button } from '@mantine/core';
        import { createElement } from 'react';
        import { mountPage } from '#pages/mountPage';
        mountPage(() => createElement(Button, null, 'Sign in'));
      `,
    });
    browser = await chromium.launch({ executablePath: await ensureChromium() });
  },
  run: () => untilPainted(host.address, 'input, h1'),
  reference: () => untilPainted(empty.address, 'button'),
  async after() {
    await browser.close();
    await Promise.all([host.close(), empty.close()]);
    rmSync(folder, { recursive: true, force: true });
  },
};

export const fullBuild: Measure = {
  name: 'A full build of the pages',
  limit: 10_000,
  runs: 3,
  async run() {
    await buildPages({ outDir: join(folder, 'again') });
  },
  after: () => rmSync(folder, { recursive: true, force: true }),
};

export const fullCheck: Measure = {
  name: 'npm run check',
  limit: 15_000,
  runs: 3,
  async run() {
    await check();
  },
};
