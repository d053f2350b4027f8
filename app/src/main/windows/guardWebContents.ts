/*
 * Attaches three guards to a page view: on navigation, on opening windows and on embedding
 * webviews. The decisions come from guardRules; here they are carried out, and refusals are logged
 * with addresses shortened by addressForLog.
 */
import { app, type BrowserWindowConstructorOptions, shell, type WebContents } from 'electron';
import { buildSettings } from '../buildSettings';
import { addressForLog, log, messageOf } from '../log';
import { mayNavigate, popupRule, viewerHosts } from './guardRules';

/** The window in which the engine's own viewer shows a document that a page built. */
const viewerWindow: BrowserWindowConstructorOptions = {
  width: 900,
  height: 1100,
  autoHideMenuBar: true,
  webPreferences: {
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    devTools: !app.isPackaged,
    plugins: true,
    preload: undefined,
  },
};

/** Keeps a page view on the application's own pages. Installed on every view before it loads anything. */
export function guardWebContents(contents: WebContents): void {
  // Worked out anew for each window request, from the build settings and whether the application
  // is packaged.
  const trusted = () => {
    const { organisationDomain, deliveryDomain, pages } = buildSettings();
    return {
      organisationDomain,
      deliveryDomain,
      viewers: viewerHosts(pages),
      development: !app.isPackaged,
    };
  };

  contents.on('will-navigate', event => {
    // The current address counts too: a viewer window that has loaded nothing yet may go to the
    // application's own blob, while a page already showing may not.
    if (mayNavigate(event.url, contents.getURL())) return;
    event.preventDefault();
    log.warn('[Security] Blocked navigation to:', addressForLog(event.url));
  });

  contents.setWindowOpenHandler(({ url }) => {
    switch (popupRule(url, trusted())) {
      case 'viewer':
        return { action: 'allow', overrideBrowserWindowOptions: viewerWindow };
      case 'browser':
        // Not awaited, because the handler must return its decision at once. "deny" refuses only a
        // window inside the application; the address still goes to the system's browser.
        shell.openExternal(url).catch(error => {
          log.error('[Security] The system browser did not open:', messageOf(error));
        });
        return { action: 'deny' };
      case 'invalid':
        log.warn('[Security] Blocked window.open due to invalid URL:', addressForLog(url));
        return { action: 'deny' };
      default:
        log.warn('[Security] Blocked window.open to untrusted URL:', addressForLog(url));
        return { action: 'deny' };
    }
  });

  contents.on('will-attach-webview', event => {
    event.preventDefault();
    log.warn('[Security] Blocked webview attachment');
  });
}
