/*
 * Plays Electron's app object for a host that runs without Electron. The runtime calls start and
 * quit, and the host follows through events or the readiness promise. The constructor stores the
 * resolvers of both promises, so start and quit can settle them later.
 */
import { EventEmitter } from 'node:events';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

export interface AppOptions {
  root: string;
  version: string;
  userData: string;
  packaged: boolean;
}

/** Electron's `app`: the life of the host process. */
export class App extends EventEmitter {
  readonly name = 'Velto';
  readonly isPackaged: boolean;
  /** Settles when the application has ended. */
  readonly ended: Promise<void>;
  private readonly paths: Record<string, string>;
  private end: () => void = () => {};
  private becomeReady: () => void = () => {};
  private readonly readiness: Promise<void>;
  private ready = false;
  private quitting = false;

  constructor(
    private readonly options: AppOptions,
    private readonly closeWindows: () => void,
  ) {
    super();
    this.isPackaged = options.packaged;
    this.paths = { userData: options.userData, home: homedir(), temp: tmpdir(), appData: options.userData };
    this.ended = new Promise(resolve => {
      this.end = resolve;
    });
    this.readiness = new Promise(resolve => {
      this.becomeReady = resolve;
    });
  }

  /**
   * The flag is set first, so a listener of "ready" that asks isReady gets true.
   */
  start(): void {
    this.ready = true;
    this.emit('ready');
    this.becomeReady();
  }

  whenReady(): Promise<void> {
    return this.readiness;
  }

  isReady(): boolean {
    return this.ready;
  }

  /**
   * Runs once: a second call, even from a listener of these events, returns at once. Windows close
   * between "before-quit" and "will-quit", and ended settles last.
   */
  quit(): void {
    if (this.quitting) return;
    this.quitting = true;
    this.emit('before-quit');
    this.closeWindows();
    this.emit('will-quit');
    this.emit('quit', {}, 0);
    this.end();
  }

  getName(): string {
    return this.name;
  }

  getVersion(): string {
    return this.options.version;
  }

  getAppPath(): string {
    return this.options.root;
  }

  getPath(name: string): string {
    // A name without an entry becomes a folder in the profile: "logs" gives userData/logs.
    return this.paths[name] ?? join(this.paths.userData!, name);
  }

  setPath(name: string, path: string): void {
    this.paths[name] = path;
  }

  /** Profiles are kept apart by who starts the stand-in. */
  requestSingleInstanceLock(): boolean {
    return true;
  }

  /** The desktop's own settings stay untouched by a trial. */
  setAsDefaultProtocolClient(): boolean {
    return false;
  }

  enableSandbox(): void {
    // Chromium's pages always run in one.
  }
}
