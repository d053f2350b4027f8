/*
 * Builds a window class whose instances share, through the closure, the set of open windows and
 * the focused one. The constructor registers the window, announces its web contents and then opens
 * a view, whose events it wires to the web contents, the IPC handlers or the window itself.
 * `destroy` undoes this and tells the application when the last window has gone. Closing can start
 * on either side, from the host or from the view, and both end in `destroy`.
 */
import { EventEmitter } from 'node:events';
import type { Screen, View } from '../screens/Screen.ts';
import type { App } from './App.ts';
import type { IpcMain } from './IpcMain.ts';
import type { Printing } from './Printing.ts';
import { WebContents } from './WebContents.ts';

interface WindowOptions {
  webPreferences?: { preload?: string };
}

export interface WindowSurroundings {
  app: () => App;
  ipcMain: IpcMain;
  printing: Printing;
  session: object;
  screen: Promise<Screen>;
  /** Whether somebody answers dialogs in place of a person. */
  answered: () => boolean;
}

/** Makes Electron's `BrowserWindow` for one running host. */
export function makeBrowserWindow({ app, ipcMain, printing, session, screen, answered }: WindowSurroundings) {
  const windows = new Set<Window>();
  // The newest window with a bridge, not what the screen reports. Destroying it leaves null; no
  // earlier window moves up.
  let focused: Window | null = null;

  class Window extends EventEmitter {
    readonly webContents = new WebContents(session, printing);
    private destroyed = false;

    constructor({ webPreferences }: WindowOptions = {}) {
      super();
      windows.add(this);
      const { webContents } = this;
      // Emitted before the view is requested, so listeners can attach their navigation and opening
      // handlers before the page causes any event.
      app().emit('web-contents-created', {}, webContents);
      // A page with a bridge is for people to see; one without only draws a document.
      const withBridge = webPreferences?.preload !== undefined;
      webContents.view = screen.then(place =>
        place.open(
          {
            mayNavigate: url => webContents.mayNavigate(url),
            mayOpen: url => webContents.mayOpen(url),
            // `undefined` means that the host gives no verdict, and leaves the view to decide or
            // to ask the person.
            mayLeave: () => (answered() ? webContents.mayLeave() : undefined),
            started: url => webContents.started(url),
            loaded: () => {
              webContents.finished();
              this.emit('ready-to-show');
            },
            closed: () => this.destroy(),
            crashed: () => webContents.emit('render-process-gone', {}, { reason: 'crashed' }),
            // A null `parent` marks the top document; a call from an embedded frame gets an empty
            // object there.
            invoked: (channel, values, { url, isTop }) =>
              ipcMain.invoke(
                channel,
                { sender: webContents, senderFrame: { url, parent: isTop ? null : {} } },
                values,
              ),
          },
          withBridge,
        ),
      );
      // Keeps a failed opening from becoming an unhandled rejection. The stored promise still
      // rejects, so `loadURL` reports the failure.
      webContents.view.catch(() => {});
      if (withBridge) focused = this;
    }

    static getAllWindows(): Window[] {
      return [...windows];
    }

    static fromWebContents(contents: WebContents): Window | null {
      return [...windows].find(window => window.webContents === contents) ?? null;
    }

    static getFocusedWindow(): Window | null {
      return focused;
    }

    async loadURL(url: string): Promise<void> {
      await (await this.view()).load(url);
    }

    show(): void {
      // Its view shows itself.
    }

    focus(): void {
      this.view().then(
        view => view.focus(),
        () => {},
      );
    }

    isMinimized(): boolean {
      return false;
    }

    restore(): void {
      this.focus();
    }

    isDestroyed(): boolean {
      return this.destroyed;
    }

    close(): void {
      this.destroy();
    }

    destroy(): void {
      // Closing the view can report `closed`, which calls this method again. Without the check,
      // the events below would be emitted twice.
      if (this.destroyed) return;
      this.destroyed = true;
      // Removed before any event goes out, so listeners no longer find this window in the list.
      windows.delete(this);
      if (focused === this) focused = null;
      this.view().then(
        view => view.close(),
        () => {},
      );
      this.webContents.destroy();
      this.emit('closed');
      // Checked after 'closed', so a listener that opens another window there keeps the
      // application from being told that all are gone.
      if (windows.size > 0) return;
      app().emit('window-all-closed');
      // There is no dock from which a person could open a window again.
      if (process.platform === 'darwin') app().quit();
    }

    private view(): Promise<View> {
      return this.webContents.view ?? Promise.reject(new Error('The window shows no page'));
    }
  }

  return Window;
}

export type BrowserWindowClass = ReturnType<typeof makeBrowserWindow>;
