/*
 * Holds the state of one window's page and stands between the host and the page's view. The window
 * calls the methods in the lower half, which update the address and flags, emit events and collect
 * the listeners' verdicts. Host calls go the other way, through the `view` promise, so those made
 * before the page is open wait for it. Printing takes the same path, by way of the shared
 * `Printing`.
 */
import { EventEmitter } from 'node:events';
import type { PdfOptions, View } from '../screens/Screen.ts';
import type { Printing, PrintOptions } from './Printing.ts';

type OpenHandler = (details: { url: string }) => { action: 'allow' | 'deny' };

const PAPERS: Record<string, { width: number; height: number }> = {
  A4: { width: 8.27, height: 11.69 },
};

interface PrintToPdfOptions {
  printBackground?: boolean;
  landscape?: boolean;
  pageSize?: string;
  margins?: { top?: number };
  preferCSSPageSize?: boolean;
}

/** Electron's `webContents`: the page in a window. */
export class WebContents extends EventEmitter {
  /**
   * Set by the window right after construction. While it is unset, `send` and `reload` do nothing
   * and `pdf` rejects.
   */
  view: Promise<View> | undefined;
  private url = '';
  private loading = false;
  private destroyed = false;
  /**
   * New windows are refused until the host sets a handler.
   */
  private openHandler: OpenHandler = () => ({ action: 'deny' });

  constructor(
    readonly session: object,
    private readonly printing: Printing,
  ) {
    super();
  }

  getURL(): string {
    return this.url;
  }

  isLoading(): boolean {
    return this.loading;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  setWindowOpenHandler(handler: OpenHandler): void {
    this.openHandler = handler;
  }

  send(channel: string, ...values: unknown[]): void {
    this.view?.then(view => view.send(channel, values));
  }

  openDevTools(): void {
    // The browser has its own, behind F12.
  }

  async reload(): Promise<void> {
    await (await this.view)?.reload();
  }

  reloadIgnoringCache(): Promise<void> {
    return this.reload();
  }

  getPrintersAsync() {
    return this.printing.list();
  }

  async printToPDF(options: PrintToPdfOptions = {}): Promise<Uint8Array> {
    // Only the named size and the margins need translating; the other options pass through. `{
    // pageSize: 'A4', margins: { top: 0.5 } }` gives a paper of 8.27 by 11.69 and one margin of
    // 0.5.
    const { pageSize, margins, ...rest } = options;
    const paper = pageSize ? PAPERS[pageSize] : undefined;
    return this.pdf({ ...rest, paper, margin: margins?.top });
  }

  /**
   * Whether `done` is given decides the route: with it the job is awaited and rendered to PDF,
   * without it the view prints by itself. A returned reason and a thrown error both reach `done`
   * as a failure.
   */
  print(options: PrintOptions = {}, done?: (success: boolean, reason: string) => void): void {
    this.view
      ?.then(view => this.printing.print(view, options, done !== undefined))
      .then(
        reason => done?.(reason === '', reason),
        error => done?.(false, String(error instanceof Error ? error.message : error)),
      );
  }

  // From here on, what the window tells its page.

  mayNavigate(url: string): boolean {
    // `emit` runs its listeners before it returns, so only a `preventDefault` called synchronously
    // counts.
    let prevented = false;
    this.emit('will-navigate', { url, preventDefault: () => (prevented = true) });
    return !prevented;
  }

  /** Whether a page that holds its window is left all the same. */
  mayLeave(): boolean {
    // Here `preventDefault` overrides the page's objection, so calling it means leaving. With no
    // listener the page stays.
    let leaves = false;
    this.emit('will-prevent-unload', { preventDefault: () => (leaves = true) });
    return leaves;
  }

  mayOpen(url: string): boolean {
    return this.openHandler({ url }).action === 'allow';
  }

  started(url: string): void {
    // Address and flag change before the event, so a listener that asks for them gets the new
    // values.
    this.url = url;
    this.loading = true;
    this.emit('did-start-navigation', { url, isMainFrame: true, isSameDocument: false });
  }

  finished(): void {
    this.loading = false;
    this.emit('did-finish-load');
  }

  destroy(): void {
    this.destroyed = true;
    this.emit('destroyed');
  }

  private async pdf(options: PdfOptions): Promise<Uint8Array> {
    const view = await this.view;
    if (!view) throw new Error('The window shows no page');
    return view.pdf(options);
  }
}
