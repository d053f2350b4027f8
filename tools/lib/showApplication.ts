/*
 * Starts the sample servers, merges the settings and shows the application in one of three ways:
 * in Electron if it is installed, else in a Chromium window, else served to a browser that the
 * person opens. The first two need a display. Each way waits until its window is closed or a
 * signal comes, or for a signal alone when served, and the servers are closed last. Servers,
 * profile and remembered ports live in the same folder, so a later start there finds them again.
 */
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { ensureHost } from '#app/build';
import { serveForBrowser } from '#app/runtime/browserServer';
import { startHost } from '#app/runtime/start';
import type { PageSettings } from '#pages/pageDocument';
import { ministryAccounts, SAMPLE_INVITATION, SAMPLE_PIN, sampleAccounts, startServers } from '#servers/main';
import { CommandFailure } from './CommandFailure.ts';
import { ensureChromium } from './chromium.ts';
import { usualPort } from './workFolder.ts';

interface Showing {
  /** Keeps the sample hospital, and the profile of who uses the application. */
  folder: string;
  distPath: string;
  /**
   * Come last in the merge, so they win over the local addresses and over VELTO_SETTINGS.
   */
  settings?: PageSettings;
  /** Handed to the host, e.g. a setup link. */
  args: string[];
}

/** Electron's program, where it was installed. Its package alone would start a download when asked. */
function electronProgram(): string | undefined {
  const folder = resolve('node_modules/electron');
  const name = join(folder, 'path.txt');
  // `path.txt` holds the program's path below `dist`. Without that file the name is empty, which
  // the next line turns into undefined, as it does when the program itself is gone.
  const program = existsSync(name) ? join(folder, 'dist', readFileSync(name, 'utf8')) : '';
  return program && existsSync(program) ? program : undefined;
}

/** Keys of maps and other services, or other servers, that this person's own environment names. */
function ownSettings(): PageSettings {
  try {
    // An unset and an empty variable both count as no settings, since `||` replaces either with
    // `{}`.
    return JSON.parse(process.env.VELTO_SETTINGS || '{}') as PageSettings;
  } catch {
    throw new CommandFailure('VELTO_SETTINGS is not valid JSON.');
  }
}

/**
 * Only Linux is asked for a display; on other platforms one is taken for granted. An empty
 * variable counts as none.
 */
const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

function printAccounts(): void {
  // The set keeps each password once, so accounts that share one don't repeat it in the line
  // below.
  const passwords = new Set(sampleAccounts.map(account => account.password));
  console.log(`\nSign in as one of these; the password is ${[...passwords].join(' or ')}`);
  const print = ({ username, role, title }: (typeof sampleAccounts)[number]) =>
    console.log(`  ${username.padEnd(18)} ${role.padEnd(24)} ${title}`);
  sampleAccounts.forEach(print);
  console.log('\nDisease surveillance:');
  ministryAccounts.forEach(print);
  const invitation = new URLSearchParams(SAMPLE_INVITATION);
  console.log(`
Everybody signs in on the page "Welcome to Velto", disease surveillance behind its "Open Surveillance Login".
Where the form of a dashboard stands instead, "Back to the main sign-in" leads there.
Codes that would come by e-mail are printed here.
The PIN of a second nurse or witness is ${SAMPLE_PIN}.
An invitation to disease surveillance: npm start -- "velto-surveillance://setup?${invitation}"
`);
}

/** Settles when the person at the terminal ends the command. */
const interrupted = () =>
  new Promise<void>(done => {
    // Listening replaces Node's default of ending the process at once, so that the code after the
    // wait still runs. Any of the three settles the promise.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => done());
  });

/**
 * Electron is a process of its own, so the merged settings travel as JSON in its environment. They
 * stand after `process.env` and replace the person's own VELTO_SETTINGS, which `ownSettings` has
 * already read into them.
 */
async function runElectron(program: string, { folder, distPath, args }: Showing, settings: object) {
  // Chromium refuses to run its sandbox as root.
  const switches = process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const child = spawn(program, [...switches, join(await ensureHost(), 'main.cjs'), ...args], {
    stdio: 'inherit',
    env: {
      ...process.env,
      VELTO_DIST: distPath,
      VELTO_USER_DATA: join(folder, 'profile'),
      VELTO_SETTINGS: JSON.stringify(settings),
    },
  });
  // A program that can't be spawned emits `error`, perhaps without an `exit`. Rejecting here lets
  // the failure reach the caller, whose `finally` closes the servers.
  const ended = new Promise<void>((done, fail) => child.once('exit', () => done()).once('error', fail));
  await Promise.race([ended, interrupted()]);
  // After a signal the window may still be open and is ended here; if the child has already
  // exited, this does nothing.
  child.kill();
}

/**
 * False means that the caller should serve to a browser instead. Only a CommandFailure leads
 * there, with its message printed; other errors are passed on.
 */
async function chromiumForWindow(): Promise<boolean> {
  if (!hasDisplay()) return false;
  try {
    await ensureChromium();
    return true;
  } catch (error) {
    if (!(error instanceof CommandFailure)) throw error;
    console.log(`${error.message}\nUntil then, the application is served to any browser.`);
    return false;
  }
}

/** Opens the application with the sample hospital, in the best way that this machine offers, until it ends. */
export async function showApplication(showing: Showing): Promise<void> {
  const { folder, distPath, args } = showing;
  const own = ownSettings();
  const servers = await startServers({
    port: await usualPort(folder, 'servers'),
    file: join(folder, 'hospital.json'),
  });
  // For example, `at('lis')` gives the servers' address followed by `/main/lis/api/v1`.
  const at = (server: string) => `${servers.address}/main/${server}/api/v1`;
  const settings = {
    apiBaseUrl: at('ehr'),
    lisApiBaseUrl: at('lis'),
    pacsApiBaseUrl: at('pacs'),
    surveillanceApiBaseUrl: at('surveillance'),
    storageHosts: ['127.0.0.1'],
    supportChatUrl: `${servers.address}/main/files/support-chat.js`,
    ...own,
    ...showing.settings,
  };
  const userData = join(folder, 'profile');
  const electron = hasDisplay() ? electronProgram() : undefined;
  // Listens before anything is opened, so that a Ctrl+C during the start is remembered in the
  // promise and the `finally` below still gets its turn.
  const end = interrupted();
  try {
    if (electron) {
      printAccounts();
      await runElectron(electron, showing, settings);
    } else if (await chromiumForWindow()) {
      const host = await startHost({ distPath, userData, settings, args });
      printAccounts();
      console.log('The application is open. Close its window, or press Ctrl+C here, to end it.');
      await Promise.race([host.ended, end]);
      await host.close();
    } else {
      // Kept under another name than the servers' port, so both stay the same from one start to
      // the next while they are free.
      const port = await usualPort(folder, 'browser');
      const host = await serveForBrowser({ distPath, userData, settings, args, port });
      printAccounts();
      console.log(`Open this address in a browser on this machine:\n\n  ${host.address}\n`);
      console.log('Press Ctrl+C to end.');
      // Nothing here notices a closed browser tab, so only a signal ends this way of showing.
      await end;
      await host.close();
    }
  } finally {
    await servers.close();
  }
}
