import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { findChromium } from '#tools/lib/chromium';
import { ensureHost } from '../build.ts';
import { type HostOptions, Runtime, type Store } from './Runtime.ts';
import { HiddenPages } from './screens/HiddenPages.ts';
import { newKey, TabScreen } from './screens/TabScreen.ts';
import { root } from './start.ts';

export interface BrowserServerOptions extends HostOptions {
  /** Keep it between starts: a browser keeps sign-ins and unsent work by port. */
  port: number;
}

export interface BrowserHost {
  /** What a person opens, with the key to the host in it. */
  address: string;
  store: Store;
  log: readonly string[];
  /** What the operating system does when a link is opened while the application runs. */
  openLink(link: string): void;
  close(): Promise<void>;
}

/** The key outlives a restart, so that an open tab or a bookmark goes on working. */
async function keyOf(userData: string): Promise<string> {
  const file = join(userData, 'browser.key');
  const known = await readFile(file, 'utf8').catch(() => '');
  if (known) return known;
  const key = newKey();
  await mkdir(userData, { recursive: true });
  await writeFile(file, key, { mode: 0o600 });
  return key;
}

/** Serves the application, host and all, to an ordinary browser on this machine. */
export async function serveForBrowser(options: BrowserServerOptions): Promise<BrowserHost> {
  const runtime = new Runtime(root, options);
  const port = await runtime.server.listen(options.port);
  const hostFolder = await ensureHost();
  const screen = new TabScreen({
    server: runtime.server,
    port,
    key: await keyOf(options.userData),
    bridgeCode: await readFile(join(hostFolder, 'bridge.cjs'), 'utf8'),
    hidden: new HiddenPages(port, findChromium()),
  });
  const { store } = runtime.run(hostFolder, 'browser');
  runtime.start(screen);
  return {
    address: screen.address,
    store,
    log: runtime.log,
    openLink: link => runtime.openLink(link),
    async close() {
      runtime.app.quit();
      await screen.close();
      await runtime.server.close();
    },
  };
}
