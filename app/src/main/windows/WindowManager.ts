/*
 * Creates windows that stay hidden until their first content is ready, and tracks each by
 * identifier until it closes. The module shares one instance.
 */
import { BrowserWindow, type BrowserWindowConstructorOptions } from 'electron';
import { enforced, pagePreferences } from './pagePreferences';

/** Makes further windows under the main window's security settings and keeps them by identifier. */
export class WindowManager {
  private readonly windows = new Map<string, BrowserWindow>();

  create(id: string, options: BrowserWindowConstructorOptions = {}): BrowserWindow {
    // The caller's options override the sizes and colour, but the enforced preferences are spread
    // last, so no caller can loosen them.
    const window = new BrowserWindow({
      width: 1440,
      height: 900,
      minWidth: 1200,
      minHeight: 750,
      show: false,
      backgroundColor: '#ffffff',
      ...options,
      webPreferences: { ...pagePreferences(), ...options.webPreferences, ...enforced },
    });
    window.once('ready-to-show', () => window.show());
    window.on('closed', () => {
      // A later window may have taken the identifier over.
      if (this.windows.get(id) === window) this.windows.delete(id);
    });
    // Reusing an identifier replaces the entry without closing the earlier window, which closeAll
    // then no longer reaches.
    this.windows.set(id, window);
    return window;
  }

  get(id: string): BrowserWindow | undefined {
    return this.windows.get(id);
  }

  close(id: string): void {
    this.windows.get(id)?.close();
  }

  closeAll(): void {
    for (const window of this.getAll()) window.close();
  }

  getAll(): BrowserWindow[] {
    // A copy, so windows that leave the map while closeAll runs do not disturb its loop.
    return [...this.windows.values()];
  }
}

export const windowManager = new WindowManager();
