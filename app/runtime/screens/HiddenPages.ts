/*
 * Opens pages in a browser that is launched at the first request and shared by later ones. Each
 * call to `open` wraps a new page of the shared context as a view, whose `load` turns the host's
 * address into a web address and reports through the events. Scripts are off in that context, so a
 * page here is only rendered and turned into a PDF.
 */
import { type BrowserContext, chromium } from 'playwright-core';
import { chromiumArgs } from '#tools/lib/chromium';
import { Addresses } from '../Addresses.ts';
import { printToPdf } from './printToPdf.ts';
import type { View, ViewEvents } from './Screen.ts';

/** Ctrl+C ends whoever started the browser, and that one closes it in its own order. */
export const endedByUs = { handleSIGINT: false, handleSIGTERM: false, handleSIGHUP: false };

/** Draws documents in a browser of its own, started with the first: a visible one would show them. */
export class HiddenPages {
  private context: Promise<BrowserContext> | undefined;

  constructor(
    private readonly port: number,
    private readonly executablePath: string | undefined,
  ) {}

  async open(events: ViewEvents): Promise<View> {
    if (!this.executablePath) throw new Error('Drawing a document needs an installed Chromium');
    // The promise is stored instead of its result, so two calls that overlap share one launch.
    this.context ??= this.launch(this.executablePath);
    const page = await (await this.context).newPage();
    return {
      async load(url) {
        await page.goto(Addresses.ofNames().toWeb(url), { waitUntil: 'load' });
        events.loaded();
      },
      reload: async () => void (await page.reload()),
      send: () => {},
      ask: () => Promise.reject(new Error('A hidden page has no dialogs')),
      print: () => {},
      pdf: options => printToPdf(page, options),
      focus: () => {},
      close: () => void page.close().catch(() => {}),
    };
  }

  async close(): Promise<void> {
    // Does nothing if no document was ever drawn; otherwise it waits for a launch still under way.
    await (await this.context)?.browser()?.close();
  }

  private async launch(executablePath: string): Promise<BrowserContext> {
    const browser = await chromium.launch({
      ...endedByUs,
      executablePath,
      args: [...chromiumArgs, `--host-resolver-rules=${Addresses.resolverRules(this.port)}`],
    });
    return browser.newContext({ javaScriptEnabled: false });
  }
}
