import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { startServers } from '#servers/main';
import { check } from './check.ts';
import { ensureChromium } from './lib/chromium.ts';
import type { Measure } from './lib/measures.ts';
import { serveOneOffPage } from './lib/oneOffPage.ts';
import { buildPages } from './lib/pagesBuild.ts';
import { servePages } from './lib/servePages.ts';
import type { StaticServer } from './lib/staticServer.ts';

const folder = mkdtempSync(join(tmpdir(), 'velto-bench-'));

let browser: Browser;
let pages: StaticServer;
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
    const servers = process.env.VELTO_SERVERS ?? (await startServers()).address;
    await buildPages({ outDir: folder });
    pages = await servePages(folder, { apiBaseUrl: `${servers}/main/ehr/api/v1` });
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
  run: () => untilPainted(`${pages.address}/admin-auth/`, 'input, h1'),
  reference: () => untilPainted(empty.address, 'button'),
  async after() {
    await browser.close();
    await Promise.all([pages.close(), empty.close()]);
    rmSync(folder, { recursive: true, force: true });
  },
};

export const fullBuild: Measure = {
  name: 'A full build of the pages',
  limit: 10_000,
  runs: 3,
  async run() {
    await buildPages({ outDir: folder });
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
