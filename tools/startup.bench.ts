import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { startHost } from '#app/runtime/start';
import { check } from './check.ts';
import { ensureChromium } from './lib/chromium.ts';
import type { Measure } from './lib/measures.ts';
import { buildOneOffPage } from './lib/oneOffPage.ts';
import { buildPages } from './lib/pagesBuild.ts';

const folder = mkdtempSync(join(tmpdir(), 'velto-bench-'));
const clean = () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

/** An application whose first page has the same libraries and shows one button. */
async function buildEmptyApplication(): Promise<void> {
  const files = await buildOneOffPage({
    title: 'Empty page',
    production: true,
    code: `
      import { Button } from '@mantine/core';
      import Dexie from 'dexie';
      import { createElement } from 'react';
      import { mountPage } from '#pages/mountPage';
      globalThis.Dexie = Dexie;
      mountPage(() => createElement(Button, null, 'Sign in'));
    `,
  });
  for (const [path, { body }] of files) {
    const file = join(folder, 'empty', path === '/' ? 'admin-auth/index.html' : path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, body);
  }
}

/** Starts the application like a person's first click of the day, until `selector` can be used. */
async function start(pages: string, selector: string): Promise<number> {
  const begin = performance.now();
  const host = await startHost({
    distPath: join(folder, pages),
    userData: join(folder, `profile-${pages}`),
    settings: { apiBaseUrl: `${process.env.VELTO_SERVERS}/main/ehr/api/v1` },
    headless: true,
  });
  await host.page.waitForSelector(selector);
  const taken = performance.now() - begin;
  await host.close();
  return taken;
}

export const signInPage: Measure = {
  name: 'Starting the application until one can sign in',
  limit: 1.3,
  async before() {
    await ensureChromium();
    await buildPages({ outDir: join(folder, 'pages'), unfinished: true });
    await buildEmptyApplication();
  },
  run: () => start('pages', 'input'),
  reference: () => start('empty', 'button'),
  after: clean,
};

export const fullBuild: Measure = {
  name: 'A full build of the pages',
  limit: 10_000,
  runs: 3,
  async run() {
    await buildPages({ outDir: join(folder, 'again'), unfinished: true });
  },
  after: clean,
};

export const fullCheck: Measure = {
  name: 'npm run check',
  limit: 15_000,
  runs: 3,
  async run() {
    await check();
  },
};
