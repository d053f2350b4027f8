import { app, BrowserWindow } from 'electron';
import { log, messageOf } from '../log';
import { hasDocument, pageOf, pageUrl } from '../pages';
import type { SettingsStore } from '../SettingsStore';
import { askBeforeLeaving } from './askBeforeLeaving';
import { pagePreferences } from './pagePreferences';
import { recoverFromFailures } from './recoverFromFailures';

export interface MainWindow {
  createWindow(page?: string): void;
  /** None before it is made and after it is closed. */
  getMainWindow(): BrowserWindow | undefined;
  /** The page that the window shows, or none while one loads. */
  getLoadedPage(): string | undefined;
  /** Never fails, and drops a switch while another one loads. */
  switchDashboard(page: string): Promise<void>;
}

/** The one window in which every dashboard is shown. */
export function makeMainWindow(store: SettingsStore, pageLoaded: () => void): MainWindow {
  let mainWindow: BrowserWindow | undefined;
  let loadedPage: string | undefined;
  let _dashboardSwitchInProgress = false;
  let endSwitch: (reason: Error) => void = () => {};

  function createWindow(page = 'admin-auth'): void {
    const window = new BrowserWindow({
      width: 1440,
      height: 900,
      minWidth: 1300,
      minHeight: 750,
      show: false,
      backgroundColor: '#ffffff',
      autoHideMenuBar: false,
      webPreferences: pagePreferences(),
    });
    mainWindow = window;
    window.once('ready-to-show', () => window.show());
    window.webContents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
      if (isMainFrame && !isSameDocument) loadedPage = undefined;
    });
    window.webContents.on('did-finish-load', () => {
      loadedPage = pageOf(window.webContents.getURL());
      pageLoaded();
    });
    window.on('closed', () => {
      mainWindow = undefined;
      loadedPage = undefined;
      try {
        store.delete('lastDashboard');
      } catch (error) {
        // A full disk is no reason to stay open.
        log.error('The last dashboard could not be forgotten:', messageOf(error));
      }
    });
    askBeforeLeaving(window, () => endSwitch(new Error('The person stays on the page before it.')));
    recoverFromFailures(window);
    if (!app.isPackaged) equipForDevelopment(window);
    window.loadURL(pageUrl(page)).catch(error => {
      log.error('Failed to load dashboard:', page, messageOf(error));
      if (!window.isDestroyed()) window.show();
    });
  }

  async function switchDashboard(page: string): Promise<void> {
    const window = mainWindow;
    if (!window || window.isDestroyed() || _dashboardSwitchInProgress) return;
    _dashboardSwitchInProgress = true;
    try {
      // Nothing else tells that the page before stays, and a switch that never ends would be the last one.
      const stays = new Promise<never>((_, refuse) => {
        endSwitch = refuse;
      });
      await Promise.race([window.loadURL(pageUrl(page)), stays]);
      if (hasDocument(page)) store.set('lastDashboard', page);
    } catch (error) {
      log.error('Failed to load dashboard:', page, messageOf(error));
    } finally {
      _dashboardSwitchInProgress = false;
    }
  }

  return {
    createWindow,
    switchDashboard,
    getMainWindow: () => (mainWindow?.isDestroyed() ? undefined : mainWindow),
    getLoadedPage: () => loadedPage,
  };
}

function equipForDevelopment(window: BrowserWindow): void {
  const { webContents } = window;
  webContents.openDevTools();
  // A rebuild renames scripts and styles; a plain reload could mix an old script with a new style sheet.
  webContents.on('before-input-event', (event, input) => {
    const reload =
      input.type === 'keyDown' && input.key.toLowerCase() === 'r' && (input.control || input.meta);
    if (!reload || input.shift || input.alt) return;
    event.preventDefault();
    webContents.session
      .clearCache()
      .catch(error => log.warn('[dev] The cache was not cleared:', messageOf(error)))
      .finally(() => {
        if (!window.isDestroyed()) webContents.reloadIgnoringCache();
      });
  });
}
