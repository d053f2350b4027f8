import type { BrowserWindow, Event } from 'electron';

/**
 * Closes windows before something that ends the program by force; where a page holds its window and the person stays,
 * that does not happen.
 */
export function closeFirst(windows: readonly BrowserWindow[], closed: () => void, stays: () => void): void {
  const [window, ...others] = windows.filter(each => !each.isDestroyed());
  if (!window) {
    closed();
    return;
  }
  const { webContents } = window;
  // Whoever guards unsaved work has listened for longer, and asked the person by now.
  const held = ({ defaultPrevented: leaves }: Event) => {
    if (leaves) return;
    window.off('closed', next);
    stays();
  };
  const next = () => closeFirst(others, closed, stays);
  webContents.once('will-prevent-unload', held);
  window.once('closed', next);
  window.close();
}
