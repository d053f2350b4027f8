import { type BrowserWindow, dialog } from 'electron';

/**
 * Asks where a page holds its window because of unsaved work, whatever wants to take the page away: closing,
 * quitting, an update, another dashboard. The platform itself asks nothing, and the window would just not close.
 */
export function askBeforeLeaving(window: BrowserWindow, onStay: () => void): void {
  window.webContents.on('will-prevent-unload', event => {
    // The platform waits for the answer, so it can't come later.
    const answer = dialog.showMessageBoxSync(window, {
      type: 'question',
      title: 'Leave this page?',
      message: 'Something on this page is not saved yet.',
      detail: 'If you leave now, it is lost.',
      buttons: ['Leave', 'Stay'],
      defaultId: 1,
      cancelId: 1,
      noLink: true,
    });
    if (answer === 0) event.preventDefault();
    else onStay();
  });
}
