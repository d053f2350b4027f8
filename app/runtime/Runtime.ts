import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { App } from './electron/App.ts';
import { Dialogs } from './electron/Dialogs.ts';
import { IpcMain } from './electron/IpcMain.ts';
import { Net } from './electron/Net.ts';
import { Printing } from './electron/Printing.ts';
import { type BrowserWindowClass, makeBrowserWindow } from './electron/windows.ts';
import { runHost } from './hostProcess.ts';
import { PageServer, type SchemeHandler } from './PageServer.ts';
import type { Screen } from './screens/Screen.ts';

/** What the host keeps between its starts. */
export interface Store {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  delete(key: string): void;
}

export interface HostOptions {
  /** The folder of the built pages. */
  distPath: string;
  /** The profile: settings, sign-ins and what waits to be sent. */
  userData: string;
  /** Server addresses for the pages, as `#core/config/settings` names them. */
  settings: Record<string, unknown>;
  /** The host's command line, e.g. a setup link. */
  args?: string[];
  /** Build settings by their environment names, e.g. VELTO_ORGANISATION_DOMAIN. */
  environment?: Record<string, string>;
  onLog?: (line: string) => void;
  /** Runs an installed application's build from this folder, which holds "host" and "dist". */
  installed?: string;
}

/** The modules under the name "electron", for one running host. */
export class Runtime {
  readonly log: string[] = [];
  readonly server = new PageServer();
  readonly net = new Net();
  readonly app: App;
  readonly dialogs: Dialogs;
  readonly printing: Printing;
  readonly BrowserWindow: BrowserWindowClass;
  private readonly ipcMain = new IpcMain();
  private readonly screen: Promise<Screen>;
  private showOn: (screen: Screen) => void = () => {};

  constructor(
    root: string,
    private readonly options: HostOptions,
  ) {
    const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { version: string };
    this.screen = new Promise(resolve => {
      this.showOn = resolve;
    });
    const { userData, installed } = options;
    this.app = new App(
      { root: installed ?? root, version, userData, packaged: installed !== undefined },
      () => {
        for (const window of this.BrowserWindow.getAllWindows()) window.destroy();
      },
    );
    this.dialogs = new Dialogs(() => this.BrowserWindow.getFocusedWindow());
    this.printing = new Printing(() => this.dialogs);
    this.BrowserWindow = makeBrowserWindow({
      app: () => this.app,
      ipcMain: this.ipcMain,
      printing: this.printing,
      session: this.session(),
      screen: this.screen,
      answered: () => this.dialogs.answerer !== undefined,
    });
  }

  /** Runs the host; its windows wait for a screen. */
  run(hostFolder: string, runtimeVersion: string): { store: Store } {
    const { distPath, userData, settings, args = [], environment } = this.options;
    return runHost(join(hostFolder, 'main.cjs'), {
      electron: this.modules(),
      args,
      runtimeVersion,
      resourcesPath: this.app.getAppPath(),
      environment: {
        ...environment,
        VELTO_DIST: distPath,
        VELTO_USER_DATA: userData,
        VELTO_SETTINGS: JSON.stringify(settings),
      },
      onLog: line => {
        this.log.push(line);
        this.options.onLog?.(line);
      },
      onExit: () => this.app.quit(),
    }) as { store: Store };
  }

  /** From now on the host is ready and may open windows. */
  start(screen: Screen): void {
    this.showOn(screen);
    this.app.start();
  }

  /** What the operating system does when a link is opened while the application runs. */
  openLink(link: string): void {
    this.app.emit('second-instance', {}, ['velto', link]);
  }

  private modules(): object {
    return {
      app: this.app,
      BrowserWindow: this.BrowserWindow,
      dialog: this.dialogs,
      ipcMain: this.ipcMain,
      // The browser's windows have no menu of ours.
      Menu: { buildFromTemplate: () => ({}), setApplicationMenu: () => {} },
      net: this.net,
      protocol: {
        registerSchemesAsPrivileged: () => {},
        handle: (_scheme: string, handler: SchemeHandler) => {
          this.server.handler = handler;
        },
      },
      session: { defaultSession: this.session(), fromPartition: () => ({}) },
      shell: { openExternal: async (url: string) => (await this.screen).openExternal(url) },
    };
  }

  private session(): object {
    return {
      clearCache: async () => (await this.screen).clearCaches(),
      clearStorageData: async () => {},
      setPermissionRequestHandler: (
        handler: (
          contents: null,
          permission: string,
          decide: (allowed: boolean) => void,
          details: object,
        ) => void,
      ) => {
        const page = { requestingUrl: 'app://dashboard/admin/index.html', isMainFrame: true };
        // Chromium asks once for each of its permissions, and not at each use.
        const asked = [
          ['camera', 'media', { ...page, mediaTypes: ['video'] }],
          ['microphone', 'media', { ...page, mediaTypes: ['audio'] }],
          [
            'geolocation',
            'geolocation',
            { ...page, requestingUrl: 'app://dashboard/surveillance/index.html' },
          ],
          ['notifications', 'notifications', page],
        ] as const;
        this.screen.then(screen => {
          for (const [name, permission, details] of asked) {
            handler(null, permission, allowed => screen.permit(name, allowed), details);
          }
        });
      },
    };
  }
}
