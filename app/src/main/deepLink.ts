import { app } from 'electron';
import type { DeepLinkSetupPayload } from '../shared/bridgeTypes';
import { log, messageOf } from './log';
import type { MainWindow } from './windows/mainWindow';

export const PROTOCOL = 'velto-surveillance';

/** The only page that knows what to do with an invitation. */
export const SETUP_PAGE = 'surveillance';

export function findLink(commandLine: readonly string[]): string | undefined {
  return commandLine.find(argument => argument.startsWith(`${PROTOCOL}://`));
}

/** The invitation in a link, or undefined for a link that is none; fails on what is no address. */
function readSetupLink(address: string): DeepLinkSetupPayload | undefined {
  const url = new URL(address);
  if (url.host !== 'setup') return undefined;
  const token = url.searchParams.get('token') ?? '';
  const email = url.searchParams.get('email') ?? '';
  return token || email ? { token, email } : undefined;
}

/**
 * Brings an invitation to the surveillance page, however long it takes until that page is there. Any web page can
 * hold such a link, so it never takes a page away: whether somebody works on one, only the page itself knows.
 */
export class SetupLinks {
  private pendingDeepLink: DeepLinkSetupPayload | undefined;

  constructor(private readonly windows: () => MainWindow) {}

  get waiting(): boolean {
    return this.pendingDeepLink !== undefined;
  }

  handleDeepLink(address: string): void {
    let payload: DeepLinkSetupPayload | undefined;
    try {
      payload = readSetupLink(address);
    } catch (error) {
      log.warn('[deep-link] Failed to parse URL:', messageOf(error));
      return;
    }
    if (!payload) return;
    this.pendingDeepLink = payload;
    const { getMainWindow, createWindow } = this.windows();
    if (getMainWindow()) this.deliver();
    // Before the host is ready, its start opens the page; later this is macOS without a window.
    else if (app.isReady()) createWindow(SETUP_PAGE);
  }

  /**
   * Hands over what waits; called again for each page that has loaded. On other pages than the one for it, a
   * sign-in form with nobody signed in listens, and opens that one.
   */
  deliver(): void {
    const { getMainWindow, getLoadedPage } = this.windows();
    const page = getLoadedPage();
    if (!this.pendingDeepLink || page === undefined) return;
    getMainWindow()?.webContents.send('deep-link:setup', this.pendingDeepLink);
    if (page === SETUP_PAGE) this.pendingDeepLink = undefined;
  }
}
