import type { DialogAnswer, DialogRequest } from '../page/drawDialog.ts';

/** What a view tells the window that it shows. Addresses are the host's. */
export interface ViewEvents {
  /** Whether a navigation that the page started may go on. */
  mayNavigate(url: string): boolean;
  /** Whether a window that the page asked for may open. */
  mayOpen(url: string): boolean;
  /** Whether a page that holds its window, because of unsaved work, is left; undefined when a person says. */
  mayLeave(): boolean | undefined;
  started(url: string): void;
  loaded(): void;
  closed(): void;
  /** The page's process ended; `reload` or `load` bring it back. */
  crashed(): void;
  invoked(channel: string, values: unknown[], sender: { url: string; isTop: boolean }): Promise<unknown>;
}

export interface PdfOptions {
  printBackground?: boolean;
  landscape?: boolean;
  /** In inches. */
  paper?: { width: number; height: number };
  margin?: number;
  preferCSSPageSize?: boolean;
}

/** One page on a screen. */
export interface View {
  load(url: string): Promise<void>;
  reload(): Promise<void>;
  send(channel: string, values: unknown[]): void;
  ask(request: DialogRequest): Promise<DialogAnswer>;
  /** Prints what the page shows, through the browser's own dialog. */
  print(): void;
  pdf(options: PdfOptions): Promise<Uint8Array>;
  focus(): void;
  close(): void;
}

/** Where windows are shown. */
export interface Screen {
  /** A view with the bridge is for people; one without it only draws a document. */
  open(events: ViewEvents, withBridge: boolean): Promise<View>;
  openExternal(url: string): Promise<void>;
  clearCaches(): Promise<void>;
  /** Answers one of the browser's own permissions, such as "camera", for the dashboards. */
  permit(name: string, allowed: boolean): void;
  close(): Promise<void>;
}
