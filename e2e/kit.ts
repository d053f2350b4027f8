import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, inject, onTestFinished } from 'vitest';
import type { PageName } from '#pages/pageTable';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { servePages } from '#tools/lib/servePages';
import { sessionKeys } from '#tools/lib/signedIn';

const { distPath, browser: endpoint } = inject('journeys');

let connection: Promise<Browser> | undefined;
afterAll(async () => {
  await (await connection)?.close();
});

export interface Journey {
  page: Page;
  world: TestWorld;
  /** Shows another page of the application, as the same person. */
  goTo(name: PageName): Promise<void>;
  /** What the page complained about: errors, refused policies, missing files. */
  problems: string[];
}

interface Beginning {
  page?: PageName;
  /** A sample account by its role; without one, the page starts signed out. */
  as?: string;
  /** A world that another page of the same journey works in already. */
  world?: TestWorld;
  size?: { width: number; height: number };
}

/** Opens the application in a fresh sample hospital, as a person with an own device would. */
export async function begin({
  page: name = 'admin-auth',
  as,
  world,
  size = { width: 1440, height: 900 },
}: Beginning = {}): Promise<Journey> {
  connection ??= chromium.connect(endpoint);
  const [browser, place] = await Promise.all([connection, world ?? openWorld({ sample: true })]);
  const served = await servePages(distPath, place.settings);
  const context = await browser.newContext({ viewport: size });
  onTestFinished(async () => {
    await context.close();
    await served.close();
    if (!world) await place.close();
  });
  const page = await context.newPage();
  const goTo = async (next: PageName) => {
    await page.goto(`${served.address}/${next}/`);
  };
  if (as) {
    const keys = sessionKeys(name, await place.signIn(as, name === 'laboratory' ? 'lis' : 'ehr'));
    // Any document of that origin will do to write to its storage.
    await page.goto(`${served.address}/nothing`);
    await page.evaluate(all => {
      for (const [key, value] of Object.entries(all)) localStorage.setItem(key, value);
    }, keys);
  }
  const problems: string[] = [];
  page.on('pageerror', error => problems.push(error.message));
  page.on('console', message => {
    if (message.type() === 'error') problems.push(message.text());
  });
  await goTo(name);
  return { page, world: place, goTo, problems };
}
