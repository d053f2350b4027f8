/*
 * Starts the application: opens the settings, connects the page handlers, claims the setup link's
 * protocol and shows the first window. Much of it depends on order. The user data folder is
 * settled before the store opens in it, and the guard for new views is in place before a window
 * exists. Setup links can arrive from the system, from a second launch or from the program's own
 * command line, and all go to the one SetupLinks object.
 */
import { resolve } from 'node:path';
import { app, BrowserWindow, session } from 'electron';
import { setAppMenu } from './appMenu';
import { registerAppProtocol, registerAppScheme } from './appProtocol';
import { buildSettings } from './buildSettings';
import { findLink, PROTOCOL, SETUP_PAGE, SetupLinks } from './deepLink';
import { registerAllHandlers } from './ipc/registerAllHandlers';
import { log, messageOf } from './log';
import { startPage } from './pages';
import { openSettingsStore } from './SettingsStore';
import { initAutoUpdater } from './updater';
import { mayLocate, mayUseMedia } from './windows/guardRules';
import { guardWebContents } from './windows/guardWebContents';
import { makeMainWindow } from './windows/mainWindow';

registerAppScheme();
// Lets a development run use a profile of its own; a packaged application ignores the variable.
if (!app.isPackaged && process.env.VELTO_USER_DATA) app.setPath('userData', process.env.VELTO_USER_DATA);

export const store = openSettingsStore(app.getPath('userData'), buildSettings().storeKey);
// Electron accepts this only before the application is ready.
app.enableSandbox();

process.on('uncaughtException', error => log.error('[FATAL] Uncaught exception:', error));
process.on('unhandledRejection', reason => log.error('[FATAL] Unhandled rejection:', reason));

/**
 * The two objects need each other. The arrow function puts off reading mainWindow, which is not
 * initialised until the next statement; reading it at once would throw.
 */
const setupLinks = new SetupLinks(() => mainWindow);
const mainWindow = makeMainWindow(store, () => setupLinks.deliver());
const { createWindow, getMainWindow, switchDashboard } = mainWindow;

registerAllHandlers({ store, getMainWindow, switchDashboard });
app.on('web-contents-created', (_event, contents) => guardWebContents(contents));

// A second packaged launch ends here, and the first one gets its command line through
// "second-instance". Quitting alone would let the rest of this module run on, hence the explicit
// exit.
if (app.isPackaged && !app.requestSingleInstanceLock()) {
  app.quit();
  process.exit(0);
}

// In development the system must start Electron with this script, not Electron alone.
if (process.defaultApp)
  app.setAsDefaultProtocolClient(PROTOCOL, process.execPath, [resolve(process.argv[1]!)]);
else app.setAsDefaultProtocolClient(PROTOCOL);
// macOS delivers links by this event, possibly before the application is ready, so the listener
// can't wait for start.
app.on('open-url', (event, address) => {
  event.preventDefault();
  setupLinks.handleDeepLink(address);
});
app.on('second-instance', (_event, commandLine) => {
  const link = findLink(commandLine);
  if (link) setupLinks.handleDeepLink(link);
  // The main window may have been closed over a document that still stands open in a window of its own.
  if (!getMainWindow() && app.isReady()) createWindow();
  const window = getMainWindow();
  if (window?.isMinimized()) window.restore();
  window?.focus();
});
/**
 * A link that itself launched the program stands in its arguments. Handling it before start runs
 * lets start see it as waiting and open the setup page.
 */
const ownLink = findLink(process.argv);
if (ownLink) setupLinks.handleDeepLink(ownLink);

app.on('window-all-closed', () => {
  if (process.platform !== 'darwin') app.quit();
});
app.whenReady().then(start);

async function start(): Promise<void> {
  // Must come before createWindow, since the pages are loaded through this protocol.
  registerAppProtocol();
  if (app.isPackaged) setAppMenu();
  else await clearCaches();
  session.defaultSession.setPermissionRequestHandler((_contents, permission, decide, details) => {
    // Everything but location and media comes out as false: for "notifications" the second
    // comparison already fails.
    decide(
      permission === 'geolocation' ? mayLocate(details) : permission === 'media' && mayUseMedia(details),
    );
  });
  // A waiting setup link outranks the dashboard remembered from the last run.
  createWindow(setupLinks.waiting ? SETUP_PAGE : startPage(store.get('lastDashboard')));
  app.on('activate', () => {
    if (BrowserWindow.getAllWindows().length === 0) createWindow('admin-auth');
  });
  const window = getMainWindow();
  if (app.isPackaged && window) await initAutoUpdater(window);
}

/** Never the key-value storage or the indexed store: they hold the session and writes not yet sent. */
async function clearCaches(): Promise<void> {
  try {
    await session.defaultSession.clearCache();
    await session.defaultSession.clearStorageData({
      storages: ['serviceworkers', 'cachestorage', 'shadercache'],
    });
  } catch (error) {
    log.warn('[dev] Caches were not cleared:', messageOf(error));
  }
}
