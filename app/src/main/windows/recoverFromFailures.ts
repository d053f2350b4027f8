import { type BrowserWindow, dialog } from 'electron';
import { addressForLog, log, messageOf } from '../log';
import { pageUrl } from '../pages';

/** A page that ends again within this time is not opened a third time. */
const SOON_MS = 60_000;

/** Brings back a page that crashed or hangs. Without it a person is left with an empty window. */
export function recoverFromFailures(window: BrowserWindow): void {
  const { webContents } = window;
  let ends: number[] = [];

  webContents.on('render-process-gone', (_event, { reason }) => {
    if (reason === 'clean-exit' || window.isDestroyed()) return;
    log.error('[window] A page ended:', reason, addressForLog(webContents.getURL()));
    const now = Date.now();
    ends = [...ends.filter(at => now - at < SOON_MS), now];
    // What ended twice would end again, so the second time leads to the sign-in page.
    const attempts = [() => webContents.reload(), () => window.loadURL(pageUrl('admin-auth'))];
    Promise.resolve(attempts[ends.length - 1]?.()).catch(error =>
      log.error('[window] It could not be opened again:', messageOf(error)),
    );
  });

  let asking = false;
  window.on('unresponsive', async () => {
    if (asking) return;
    asking = true;
    log.warn('[window] A page does not answer:', addressForLog(webContents.getURL()));
    const { response } = await dialog.showMessageBox(window, {
      type: 'warning',
      title: 'Velto does not answer',
      message: 'This page has stopped answering.',
      detail: 'You can wait for it, or open it again. What you typed and did not save is lost then.',
      buttons: ['Wait', 'Open Again'],
      defaultId: 0,
      cancelId: 0,
    });
    asking = false;
    if (response === 1 && !window.isDestroyed()) webContents.forcefullyCrashRenderer();
  });
}
