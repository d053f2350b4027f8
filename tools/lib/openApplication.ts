import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { serveForBrowser } from '#app/runtime/browserServer';
import type { PageName } from '#pages/pageTable';
import type { TestWorld } from '#servers/kit/testWorld';
import { sessionKeys } from './signedIn.ts';

export interface Opening {
  distPath: string;
  world: TestWorld;
  page: PageName;
  /** A sample account by its role; without one, the page starts signed out. */
  as?: string;
  size?: { width: number; height: number };
  /** Sees the page before it loads anything. */
  watch?: (page: Page) => void;
}

export interface OpenApplication {
  page: Page;
  /** Shows another page of the application, as the same person. */
  goTo(name: PageName): Promise<void>;
  close(): Promise<void>;
}

/** Opens the built application, host and all, in a tab of a browser, as a person with an own device would. */
export async function openApplication(browser: Browser, opening: Opening): Promise<OpenApplication> {
  const { distPath, world, as, size = { width: 1440, height: 900 } } = opening;
  const userData = await mkdtemp(join(tmpdir(), 'velto-profile-'));
  const [host, context] = await Promise.all([
    serveForBrowser({ distPath, userData, settings: world.settings, port: 0 }),
    browser.newContext({ viewport: size }),
  ]);
  const page = await context.newPage();
  const { origin } = new URL(host.address);
  const goTo = async (name: PageName) => {
    await page.goto(`${origin}/${name}/index.html`);
  };
  // The address carries the key to the host; the browser keeps it from then on.
  await page.goto(host.address, { waitUntil: 'commit' });
  if (as) {
    const signedIn = await world.signIn(as, opening.page === 'laboratory' ? 'lis' : 'ehr');
    await page.evaluate(
      keys => {
        for (const [key, value] of Object.entries(keys)) localStorage.setItem(key, value);
      },
      sessionKeys(opening.page, signedIn),
    );
  }
  opening.watch?.(page);
  await goTo(opening.page);
  return {
    page,
    goTo,
    async close() {
      await context.close();
      await host.close();
      await rm(userData, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
