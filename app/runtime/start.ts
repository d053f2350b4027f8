import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { findChromium } from '#tools/lib/chromium';
import { ensureHost } from '../build.ts';
import type { DialogAnswerer } from './electron/Dialogs.ts';
import type { PrintJob } from './electron/Printing.ts';
import { type HostOptions, Runtime, type Store } from './Runtime.ts';
import { ChromiumScreen } from './screens/ChromiumScreen.ts';

export type { DialogAnswer, DialogRequest } from './page/drawDialog.ts';
export type { DialogAnswerer, HostOptions, PrintJob, Store };

export const root = dirname(dirname(dirname(fileURLToPath(import.meta.url))));

export interface StartOptions extends HostOptions {
  /** Without a visible window, for tests and pictures. */
  headless?: boolean;
  /** Answers dialogs in place of a person; without it they are drawn over the page. */
  answerDialogs?: DialogAnswerer;
  /** Further switches for Chromium. */
  browserArgs?: string[];
}

export interface RunningHost {
  /** The page of the main window. It stays the same when the dashboard is switched, but not after a crash. */
  readonly page: Page;
  store: Store;
  /** What the host logged, a line each. */
  log: readonly string[];
  /** Addresses that were handed to the system's browser. */
  openedOutside: readonly string[];
  /** Settles when the application has ended, e.g. because its window was closed. */
  ended: Promise<void>;
  /** Changes who answers dialogs from now on. */
  answerDialogs(answerer: DialogAnswerer | undefined): void;
  /** Takes print jobs in place of a printer; gives "" or the reason of a failure. */
  takePrintJobs(receiver: (job: PrintJob) => string | Promise<string>): void;
  /** What the operating system does when a link is opened while the application runs. */
  openLink(link: string): void;
  /** Cuts or restores the network, for the pages and for the host's own view of it. */
  setOnline(online: boolean): Promise<void>;
  close(): Promise<void>;
}

/** Starts the desktop application in an installed Chromium and waits until its first page has loaded. */
export async function startHost(options: StartOptions): Promise<RunningHost> {
  const executablePath = findChromium();
  if (!executablePath)
    throw new Error('No Chromium was found. Install one, or set VELTO_CHROMIUM to its path.');
  const runtime = new Runtime(root, options);
  runtime.dialogs.answerer = options.answerDialogs;
  const port = await runtime.server.listen();
  const hostFolder = options.installed ? join(options.installed, 'host') : await ensureHost();
  const launching = ChromiumScreen.launch({
    executablePath,
    userData: options.userData,
    headless: options.headless ?? false,
    args: options.browserArgs ?? [],
    server: runtime.server,
    port,
    bridgeCode: await readFile(join(hostFolder, 'bridge.cjs'), 'utf8'),
  });
  // Chromium starts while the host loads.
  const { store } = runtime.run(hostFolder, 'chromium');
  const screen = await launching;
  const firstPage = new Promise<void>(resolve => {
    runtime.app.once('web-contents-created', (_event, contents) => contents.once('did-finish-load', resolve));
  });
  const ended = runtime.app.ended.then(async () => {
    await screen.close();
    await runtime.server.close();
  });
  runtime.start(screen);
  await Promise.race([firstPage, ended]);
  return {
    get page() {
      return screen.windows[0]!.page;
    },
    store,
    log: runtime.log,
    openedOutside: screen.openedOutside,
    ended,
    answerDialogs: answerer => {
      runtime.dialogs.answerer = answerer;
    },
    takePrintJobs: receiver => {
      runtime.printing.receiver = receiver;
    },
    openLink: link => runtime.openLink(link),
    setOnline: async online => {
      runtime.net.online = online;
      await screen.windows[0]!.page.context().setOffline(!online);
    },
    close: () => {
      runtime.app.quit();
      return ended;
    },
  };
}
