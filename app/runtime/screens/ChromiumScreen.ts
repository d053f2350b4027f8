import { join } from 'node:path';
import { type BrowserContext, type CDPSession, chromium } from 'playwright-core';
import { chromiumArgs } from '#tools/lib/chromium';
import { Addresses } from '../Addresses.ts';
import type { PageServer } from '../PageServer.ts';
import { OPEN_PATH } from '../page/ports.ts';
import { ChromiumWindow } from './ChromiumWindow.ts';
import { endedByUs, HiddenPages } from './HiddenPages.ts';
import { openInSystem } from './openInSystem.ts';
import type { Screen, View, ViewEvents } from './Screen.ts';

export interface ChromiumOptions {
  executablePath: string;
  userData: string;
  headless: boolean;
  args: string[];
  server: PageServer;
  port: number;
  bridgeCode: string;
}

const addresses = Addresses.ofNames();

/** Shows the application in windows of an installed Chromium, driven by Playwright. */
export class ChromiumScreen implements Screen {
  /** The windows with the bridge, the main one first. */
  readonly windows: ChromiumWindow[] = [];
  readonly openedOutside: string[] = [];
  private readonly hidden: HiddenPages;
  private permissions: Promise<CDPSession> | undefined;

  private constructor(
    private readonly context: BrowserContext,
    private readonly options: ChromiumOptions,
  ) {
    this.hidden = new HiddenPages(options.port, options.executablePath);
    this.answerOpening();
  }

  static async launch(options: ChromiumOptions): Promise<ChromiumScreen> {
    const context = await chromium.launchPersistentContext(join(options.userData, 'browser'), {
      ...endedByUs,
      executablePath: options.executablePath,
      headless: options.headless,
      chromiumSandbox: !options.headless && process.getuid?.() !== 0,
      viewport: options.headless ? { width: 1440, height: 900 } : null,
      args: [
        ...chromiumArgs,
        `--host-resolver-rules=${Addresses.resolverRules(options.port)}`,
        '--window-size=1440,900',
        // A window of the application has neither tabs nor an address bar.
        '--app=data:text/html,',
        // Nor a bar that warns of the switches here.
        '--test-type',
        ...options.args,
      ],
    });
    return new ChromiumScreen(context, options);
  }

  async open(events: ViewEvents, withBridge: boolean): Promise<View> {
    if (!withBridge) return this.hidden.open(events);
    const shown = this.windows.map(({ page }) => page);
    const blank = this.context.pages().find(page => !shown.includes(page) && page.url().startsWith('data:'));
    const page = blank ?? (await this.context.newPage());
    const { bridgeCode, headless } = this.options;
    const window = await ChromiumWindow.open(this.context, bridgeCode, events, page, headless);
    this.windows.push(window);
    return window;
  }

  async openExternal(url: string): Promise<void> {
    this.openedOutside.push(url);
    if (!this.options.headless) await openInSystem(url);
  }

  async clearCaches(): Promise<void> {
    const page = this.context.pages()[0];
    if (!page) return;
    const session = await this.context.newCDPSession(page);
    await session.send('Network.clearBrowserCache');
    await session.send('Storage.clearDataForOrigin', {
      origin: addresses.toWeb('app://dashboard'),
      storageTypes: 'service_workers,cache_storage,shader_cache',
    });
    await session.detach();
  }

  permit(name: string, allowed: boolean): void {
    // What a session has set ends with it, so this one stays.
    this.permissions ??= this.context.browser()?.newBrowserCDPSession();
    this.permissions
      ?.then(session =>
        session.send('Browser.setPermission', {
          permission: { name },
          setting: allowed ? 'granted' : 'denied',
          origin: addresses.toWeb('app://dashboard'),
        }),
      )
      .catch(() => {});
  }

  async close(): Promise<void> {
    // The browser may be gone already, with its display or because a person ended it.
    await Promise.all([this.context.close().catch(() => {}), this.hidden.close()]);
  }

  /** `window.open` returns at once, so the page asks with a request that it waits for. */
  private answerOpening(): void {
    this.options.server.ownRoute = (request, response) => {
      const asked = new URL(request.url ?? '/', 'http://local');
      const window = this.windows.find(({ token }) => token === request.headers['x-token']);
      if (asked.pathname !== OPEN_PATH || !window) return false;
      const url = asked.searchParams.get('url') ?? '';
      const allowed = window.events.mayOpen(addresses.toApp(url));
      if (allowed) window.announced.add(url);
      response.writeHead(allowed ? 204 : 403).end();
      return true;
    };
  }
}
