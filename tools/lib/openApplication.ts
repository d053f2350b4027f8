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
  /** The host's command line, e.g. a setup link. */
  args?: string[];
  /** Sees the page before it loads anything. */
  watch?: (page: Page) => void;
}

export interface OpenApplication {
  page: Page;
  /** Shows another page of the application, and signs somebody in there if told whom. */
  goTo(name: PageName, as?: string): Promise<void>;
  /** Opens a link of the application, as a letter or a web page does. */
  openLink(link: string): void;
  close(): Promise<void>;
}

/** Opens the built application, host and all, in a tab of a browser, as a person with an own device would. */
export async function openApplication(browser: Browser, opening: Opening): Promise<OpenApplication> {
  const { distPath, world, as, args, size = { width: 1440, height: 900 } } = opening;
  // Known beforehand: the first page must not have loaded when the session is put there, or it takes the link along.
  const session = as && (await sessionKeys(opening.page, as, world));
  const userData = await mkdtemp(join(tmpdir(), 'velto-profile-'));
  const [host, context] = await Promise.all([
    serveForBrowser({ distPath, userData, settings: world.settings, args, port: 0 }),
    // Nobody looks on, and what moves takes a sixth of the browser's time.
    browser.newContext({ viewport: size, reducedMotion: 'reduce' }),
  ]);
  // Only there to end what hangs: a busy machine may take long for the same work.
  context.setDefaultTimeout(90_000);
  const page = await context.newPage();
  const { origin } = new URL(host.address);
  const goTo = async (name: PageName, as?: string, known?: Record<string, string>) => {
    if (as) {
      const keys = known ?? (await sessionKeys(name, as, world));
      await page.evaluate(all => {
        for (const [key, value] of Object.entries(all)) localStorage.setItem(key, value);
      }, keys);
    }
    const address = `${origin}/${name}/index.html`;
    await page.goto(address).catch(error => {
      // A page that leaves by itself at the same moment, e.g. to the sign-in, ends this load: ask again.
      if (!String(error).includes('ERR_ABORTED')) throw error;
      return page.goto(address);
    });
  };
  // The address carries the key to the host; the browser keeps it from then on.
  await page.goto(host.address, { waitUntil: 'commit' });
  opening.watch?.(page);
  await goTo(opening.page, as, session || undefined);
  return {
    page,
    goTo,
    openLink: host.openLink,
    async close() {
      await context.close();
      await host.close();
      await rm(userData, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
