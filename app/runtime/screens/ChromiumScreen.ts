import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { type BrowserContext, type CDPSession, chromium, type Page } from 'playwright-core';
import { Addresses } from '../Addresses.ts';
import type { PageServer } from '../PageServer.ts';
import { drawDialog } from '../page/drawDialog.ts';
import { bridgeScript, packForPage, unpackFromPage } from '../page/installBridge.ts';
import { chromiumPort, OPEN_PATH } from '../page/ports.ts';
import { HiddenPages } from './HiddenPages.ts';
import { openInSystem } from './openInSystem.ts';
import { printToPdf } from './printToPdf.ts';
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

/** The permissions of Chromium that stand behind the host's names. */
const PERMISSIONS: Record<string, string[]> = {
  media: ['camera', 'microphone'],
  geolocation: ['geolocation'],
  notifications: ['notifications'],
};

/** Shows the application in windows of an installed Chromium, driven by Playwright. */
export class ChromiumScreen implements Screen {
  /** The pages with the bridge, the main window's first. */
  readonly pages: Page[] = [];
  readonly openedOutside: string[] = [];
  private readonly hidden: HiddenPages;
  private readonly announced = new Set<string>();

  private constructor(
    private readonly context: BrowserContext,
    private readonly options: ChromiumOptions,
  ) {
    this.hidden = new HiddenPages(options.port, options.executablePath);
  }

  static async launch(options: ChromiumOptions): Promise<ChromiumScreen> {
    const context = await chromium.launchPersistentContext(join(options.userData, 'browser'), {
      executablePath: options.executablePath,
      headless: options.headless,
      // Without it Chromium warns in the window; root can't have it.
      chromiumSandbox: !options.headless && process.getuid?.() !== 0,
      viewport: options.headless ? { width: 1440, height: 900 } : null,
      args: [
        `--host-resolver-rules=${Addresses.resolverRules(options.port)}`,
        '--window-size=1440,900',
        // A window of the application has neither tabs nor an address bar.
        '--app=data:text/html,',
        ...options.args,
      ],
    });
    return new ChromiumScreen(context, options);
  }

  async open(events: ViewEvents, withBridge: boolean): Promise<View> {
    if (!withBridge) return this.hidden.open(events);
    const blank = this.context
      .pages()
      .find(page => !this.pages.includes(page) && page.url().startsWith('data:'));
    const page = blank ?? (await this.context.newPage());
    this.pages.push(page);
    const token = randomUUID();
    let hostLoads = '';

    await page.exposeBinding(`host_${token}`, async ({ frame }, channel: string, packed: string) => {
      const sender = { url: addresses.toApp(frame.url()), isTop: frame.parentFrame() === null };
      return packForPage(await events.invoked(channel, unpackFromPage(packed), sender));
    });
    await page.addInitScript({
      content: bridgeScript(this.options.bridgeCode, chromiumPort.toString(), token),
    });
    await this.guard(page, url => url === hostLoads || events.mayNavigate(addresses.toApp(url)));
    this.answerOpening(token, events);

    page.on('framenavigated', frame => {
      if (frame === page.mainFrame()) events.started(addresses.toApp(frame.url()));
    });
    page.on('load', () => events.loaded());
    page.on('close', () => events.closed());
    page.on('popup', popup => {
      const url = popup.url();
      if (this.announced.delete(url) || events.mayOpen(addresses.toApp(url))) return;
      popup.close().catch(() => {});
    });

    return {
      async load(url) {
        hostLoads = addresses.toWeb(url);
        await page.goto(hostLoads, { waitUntil: 'load' });
      },
      reload: async () => void (await page.reload()),
      send: (channel, values) => {
        const detail = { channel, packed: packForPage(values) };
        // The page may be gone; a message to nobody is no failure.
        page
          .evaluate(([name, data]) => dispatchEvent(new CustomEvent(name, { detail: data })), [
            token,
            detail,
          ] as const)
          .catch(() => {});
      },
      ask: request => page.evaluate(drawDialog, request),
      print: () => void page.evaluate(() => print()).catch(() => {}),
      pdf: options => printToPdf(page, options),
      focus: () => void page.bringToFront().catch(() => {}),
      close: () => void page.close().catch(() => {}),
    };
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

  permit(permission: string, allowed: boolean): void {
    const browser = this.context.browser();
    if (!browser) return;
    const setting = allowed ? 'granted' : 'denied';
    const origin = addresses.toWeb('app://dashboard');
    browser
      .newBrowserCDPSession()
      .then(async session => {
        for (const name of PERMISSIONS[permission] ?? []) {
          await session.send('Browser.setPermission', { permission: { name }, setting, origin });
        }
        await session.detach();
      })
      .catch(() => {});
  }

  async close(): Promise<void> {
    await Promise.all([this.context.close(), this.hidden.close()]);
  }

  /** Refuses a navigation before its request is sent; the page stays as it was. */
  private async guard(page: Page, mayGo: (url: string) => boolean): Promise<void> {
    const session: CDPSession = await this.context.newCDPSession(page);
    const { frameTree } = await session.send('Page.getFrameTree');
    session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const refused = frameId === frameTree.frame.id && !mayGo(request.url);
      const answer = refused
        ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : session.send('Fetch.continueRequest', { requestId });
      answer.catch(() => {});
    });
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
  }

  /** `window.open` returns at once, so the page asks with a request that it waits for. */
  private answerOpening(token: string, events: ViewEvents): void {
    const before = this.options.server.ownRoute;
    this.options.server.ownRoute = (request, response) => {
      const asked = new URL(request.url ?? '/', 'http://local');
      if (asked.pathname !== OPEN_PATH || request.headers['x-token'] !== token) {
        return before?.(request, response) ?? false;
      }
      const url = asked.searchParams.get('url') ?? '';
      const allowed = events.mayOpen(addresses.toApp(url));
      if (allowed) this.announced.add(url);
      response.writeHead(allowed ? 204 : 403).end();
      return true;
    };
  }
}
