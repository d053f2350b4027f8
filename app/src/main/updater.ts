/*
 * Looks for updates at the start and at a fixed interval, logs each stage and asks the person once
 * one is downloaded. "Restart Now" goes through closeFirst, so that pages with unsaved work can
 * still hold their windows before the installer runs. After "Later", or when a page stays, the
 * update waits for the next quit.
 */
import { app, BrowserWindow, dialog, type MessageBoxOptions } from 'electron';
import type { AppUpdater, ProgressInfo, UpdateInfo } from 'electron-updater';
import { log, messageOf } from './log';
import { closeFirst } from './windows/closeFirst';

/**
 * Four hours: 4 × 60 × 60 × 1000.
 */
export const CHECK_INTERVAL_MS = 14_400_000;

/**
 * Decimal megabytes: 1,500,000 bytes with one digit give "1.5MB".
 */
const mega = (bytes: number, digits: number) => `${(bytes / 1_000_000).toFixed(digits)}MB`;

function describeProgress({ percent, transferred, total, bytesPerSecond }: ProgressInfo): string {
  const part = `${mega(transferred, 1)} / ${mega(total, 1)}`;
  return `[updater] Download progress: ${percent.toFixed(1)}% (${part}) at ${mega(bytesPerSecond, 2)}/s`;
}

/**
 * The answer is a button's index, so the order of the buttons is part of the contract with
 * askToRestart: 0 restarts. Dismissing the dialog counts as 1, "Later".
 */
function updateQuestion(version: string): MessageBoxOptions {
  return {
    type: 'info',
    title: 'Update Ready',
    message: `Version ${version} has been downloaded.`,
    detail: 'Restart now to apply the update, or it will install automatically the next time you quit.',
    buttons: ['Restart Now', 'Later'],
    defaultId: 0,
    cancelId: 1,
  };
}

/**
 * Keeps an installed application up to date. The updater installs only what matches the feed's checksum and,
 * on Windows and macOS, the publisher's signature.
 */
export async function initAutoUpdater(owner: BrowserWindow): Promise<void> {
  if (!app.isPackaged) {
    log.info('[updater] Skipped — not a packaged build.');
    return;
  }
  // Loaded only here, so an unpackaged run never loads the updater.
  const { autoUpdater } = await import('electron-updater');
  watchUpdates(autoUpdater, owner);
}

function watchUpdates(updater: AppUpdater, owner: BrowserWindow): void {
  updater.logger = log;
  updater.autoInstallOnAppQuit = true;

  updater.on('error', error => log.error('[updater] Error:', error));
  updater.on('checking-for-update', () => log.info('[updater] Checking for update...'));
  updater.on('update-available', (info: UpdateInfo) => log.info('[updater] Update available:', info.version));
  updater.on('update-not-available', () => {
    log.info('[updater] No update available. Current:', app.getVersion());
  });
  updater.on('download-progress', (progress: ProgressInfo) => log.info(describeProgress(progress)));
  updater.on('update-downloaded', (info: UpdateInfo) => {
    log.info('[updater] Update downloaded:', info.version);
    // Nothing waits for this listener, so a failing dialog has to be caught here.
    askToRestart(updater, owner, info.version).catch(error => log.error('[updater] Error:', error));
  });

  const check = async () => {
    log.info('[updater] Checking for updates...');
    try {
      const found = await updater.checkForUpdates();
      // The check resolves before its download is done. Waiting for the download too brings its
      // failure into this catch instead of leaving an unhandled rejection. There may be no result
      // or no download, hence the optional access.
      await found?.downloadPromise;
    } catch (error) {
      log.error('[updater] Check failed:', messageOf(error));
    }
  };
  // Not awaited: check catches its own errors, and the window need not wait for the network.
  check();
  // Unreferenced, so the timer alone does not keep the process alive.
  setInterval(check, CHECK_INTERVAL_MS).unref();
}

async function askToRestart(updater: AppUpdater, owner: BrowserWindow, version: string): Promise<void> {
  const question = updateQuestion(version);
  // The download can outlast the window; a dialog can't be attached to a destroyed one.
  const { response } = owner.isDestroyed()
    ? await dialog.showMessageBox(question)
    : await dialog.showMessageBox(owner, question);
  if (response === 0) {
    log.info('[updater] User chose Restart Now.');
    // The installer ends a running program by force, whatever its page has not saved yet.
    closeFirst(
      BrowserWindow.getAllWindows(),
      () => updater.quitAndInstall(),
      () => log.info('[updater] The page stays open — will install on next quit.'),
    );
  } else {
    log.info('[updater] User chose Later — will install on next quit.');
  }
}
