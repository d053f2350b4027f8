import { BrowserWindow, type WebContents } from 'electron';
import { offerDocument } from '../appProtocol';
import { enforced } from './pagePreferences';

/**
 * Draws a document in a hidden window for as long as `use` takes. Its content is server data turned into
 * markup, so no script runs in it, and it can neither open windows nor go elsewhere.
 */
export async function withHiddenPage<T>(
  html: string,
  use: (contents: WebContents) => Promise<T>,
  parent?: BrowserWindow,
): Promise<T> {
  const offered = offerDocument(html);
  const window = new BrowserWindow({
    width: 794,
    height: 1123,
    show: false,
    parent,
    webPreferences: { ...enforced, javascript: false, images: true },
  });
  try {
    window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
    window.webContents.on('will-navigate', event => event.preventDefault());
    await window.loadURL(offered.address);
    return await use(window.webContents);
  } finally {
    offered.withdraw();
    window.destroy();
  }
}
