/*
 * Drives one Playwright page as a window of the application. Before the window is handed out,
 * `equip` gives its page the binding, the bridge script, the navigation guard and the event
 * listeners. Calls from the page then arrive through the binding and go to `events.invoked`, while
 * `send` delivers messages as DOM events named after the token. After a crash, the next `load` or
 * `reload` puts a fresh page through the same steps. Addresses are in web form towards the browser
 * and in application form towards the host.
 */
import { randomUUID } from 'node:crypto';
import type { BrowserContext, Page } from 'playwright-core';
import { Addresses } from '../Addresses.ts';
import { drawDialog } from '../page/drawDialog.ts';
import { bridgeScript, packForPage, unpackFromPage } from '../page/installBridge.ts';
import { chromiumPort } from '../page/ports.ts';
import { printToPdf } from './printToPdf.ts';
import type { PdfOptions, View, ViewEvents } from './Screen.ts';

const addresses = Addresses.ofNames();

/** A window with the bridge. A page that crashed is dead to Playwright, so a new one takes its place. */
export class ChromiumWindow implements View {
  /** The page's proof, when it asks the server whether it may open a window. */
  readonly token = randomUUID();
  /** Windows that were allowed to open and have not appeared yet. */
  readonly announced = new Set<string>();
  /**
   * The address the host last asked for, in web form. The guard lets it pass without asking
   * `mayNavigate`.
   */
  private hostLoads = '';
  private crashed = false;

  private constructor(
    private readonly context: BrowserContext,
    private readonly bridgeCode: string,
    readonly events: ViewEvents,
    public page: Page,
    private readonly headless: boolean,
  ) {}

  static async open(
    context: BrowserContext,
    bridgeCode: string,
    events: ViewEvents,
    page: Page,
    headless: boolean,
  ): Promise<ChromiumWindow> {
    const window = new ChromiumWindow(context, bridgeCode, events, page, headless);
    // Equipping is asynchronous, which a constructor cannot wait for, so windows are made through
    // this method.
    await window.equip(page);
    return window;
  }

  async load(url: string): Promise<void> {
    // Must be set before `goto`, because the guard compares against it while the navigation is
    // under way.
    this.hostLoads = addresses.toWeb(url);
    if (this.crashed) await this.replacePage();
    await this.page.goto(this.hostLoads, { waitUntil: 'load' });
  }

  async reload(): Promise<void> {
    // A crashed page cannot reload, but its last address is still known. `load` expects the
    // application form, hence the conversion.
    if (this.crashed) await this.load(addresses.toApp(this.page.url()));
    else await this.page.reload();
  }

  send(channel: string, values: unknown[]): void {
    const detail = { channel, packed: packForPage(values) };
    // The page may be gone; a message to nobody is no failure.
    this.page
      .evaluate(([name, data]) => dispatchEvent(new CustomEvent(name, { detail: data })), [
        this.token,
        detail,
      ] as const)
      .catch(() => {});
  }

  /**
   * Playwright sends the function's text to the page, so `drawDialog` can use only its argument
   * and what the page offers.
   */
  ask: View['ask'] = request => this.page.evaluate(drawDialog, request);

  print(): void {
    this.page.evaluate(() => print()).catch(() => {});
  }

  pdf(options: PdfOptions): Promise<Uint8Array> {
    return printToPdf(this.page, options);
  }

  focus(): void {
    this.page.bringToFront().catch(() => {});
  }

  close(): void {
    this.page.close().catch(() => {});
  }

  private async replacePage(): Promise<void> {
    const dead = this.page;
    // The new page takes its place before the dead one is closed. Otherwise the close listener
    // would take the dead page for the current one and report the whole window as closed.
    this.page = await this.context.newPage();
    this.crashed = false;
    await this.equip(this.page);
    await dead.close();
  }

  private async equip(page: Page): Promise<void> {
    const { events, token } = this;
    // The binding and the script apply to documents loaded afterwards, so both come before the
    // first navigation. The sender's address and position are read from Playwright's frame, not
    // from the message.
    await page.exposeBinding(`host_${token}`, async ({ frame }, channel: string, packed: string) => {
      const sender = { url: addresses.toApp(frame.url()), isTop: frame.parentFrame() === null };
      return packForPage(await events.invoked(channel, unpackFromPage(packed), sender));
    });
    await page.addInitScript({ content: bridgeScript(this.bridgeCode, chromiumPort.toString(), token) });
    await this.guard(page);

    page.on('framenavigated', frame => {
      if (frame === page.mainFrame()) events.started(addresses.toApp(frame.url()));
    });
    page.on('load', () => events.loaded());
    page.on('close', () => {
      // A replaced page also ends up here, and its closing must not end the window.
      if (page === this.page) events.closed();
    });
    page.on('dialog', dialog => {
      // Once there is a listener, Playwright leaves dialogs to it and the page hangs until they
      // are answered, so alerts and the like are dismissed.
      if (dialog.type() !== 'beforeunload') return void dialog.dismiss().catch(() => {});
      // Without a verdict from the host, a headless page is left, as nobody could answer. With a
      // visible window the result is `undefined` and the dialog stays open.
      const leaves = events.mayLeave() ?? (this.headless || undefined);
      // In a window the browser asks the person by itself.
      if (leaves !== undefined) (leaves ? dialog.accept() : dialog.dismiss()).catch(() => {});
    });
    page.on('crash', () => {
      this.crashed = true;
      events.crashed();
    });
    page.on('popup', popup => {
      const url = popup.url();
      // Removing the address uses up its permission, so one approval lets one window through. A
      // popup that was not announced is put to the host now, and closed if refused.
      if (this.announced.delete(url) || events.mayOpen(addresses.toApp(url))) return;
      popup.close().catch(() => {});
    });
  }

  /** Refuses a navigation before its request is sent; the page stays as it was. */
  private async guard(page: Page): Promise<void> {
    // The guard belongs to this page's session, so a replacement page needs its own.
    const session = await this.context.newCDPSession(page);
    const { frameTree } = await session.send('Page.getFrameTree');
    const mayGo = (url: string) => url === this.hostLoads || this.events.mayNavigate(addresses.toApp(url));
    session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      // Only the main frame is held to the host's verdict; documents in embedded frames go on.
      // Each paused request needs one of the two answers, or it would wait without end.
      const refused = frameId === frameTree.frame.id && !mayGo(request.url);
      const answer = refused
        ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : session.send('Fetch.continueRequest', { requestId });
      answer.catch(() => {});
    });
    // Enabled after the listener is attached, so no paused request is missed. The pattern pauses
    // documents only; scripts, images and data requests run freely.
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
  }
}
