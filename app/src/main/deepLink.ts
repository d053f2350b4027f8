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
export function readSetupLink(address: string): DeepLinkSetupPayload | undefined {
  const url = new URL(address);
  if (url.host !== 'setup') return undefined;
  const token = url.searchParams.get('token') ?? '';
  const email = url.searchParams.get('email') ?? '';
  return token || email ? { token, email } : undefined;
}

/** Brings an invitation to the surveillance page, however long it takes until that page is there. */
export class SetupLinks {
  private pendingDeepLink: DeepLinkSetupPayload | undefined;
  private cameWhileLoading = false;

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
    this.bringToPage();
  }

  /** Hands over what waits, if the surveillance page is there. */
  private deliver(): void {
    const { getMainWindow, getLoadedPage } = this.windows();
    if (!this.pendingDeepLink || getLoadedPage() !== SETUP_PAGE) return;
    getMainWindow()?.webContents.send('deep-link:setup', this.pendingDeepLink);
    this.pendingDeepLink = undefined;
  }

  /** For whoever loads a page: an invitation that came meanwhile is looked at again. */
  pageLoaded(): void {
    this.deliver();
    if (!this.cameWhileLoading) return;
    this.cameWhileLoading = false;
    // The switch that loaded this page ends only after this event.
    setImmediate(() => this.bringToPage());
  }

  private bringToPage(): void {
    const { getMainWindow, getLoadedPage, createWindow, switchDashboard } = this.windows();
    if (!getMainWindow()) {
      // Before the host is ready, its start opens the page; later this is macOS without a window.
      if (app.isReady()) createWindow(SETUP_PAGE);
      return;
    }
    this.deliver();
    const page = getLoadedPage();
    this.cameWhileLoading = this.waiting && page === undefined;
    // Nobody works on a sign-in page. On any other, the invitation waits rather than end somebody's work.
    if (this.waiting && page?.endsWith('-auth')) switchDashboard(SETUP_PAGE);
  }
}
