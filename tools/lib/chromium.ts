import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { CommandFailure } from './CommandFailure.ts';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

/** Where installers put a browser that they don't add to PATH. */
const USUAL_PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
];

/** The full path of an installed Chromium: VELTO_CHROMIUM, or the first one on PATH. */
export function findChromium(): string | undefined {
  const asked = process.env.VELTO_CHROMIUM;
  if (asked) return existsSync(asked) ? asked : undefined;
  const folders = (process.env.PATH ?? '').split(delimiter);
  for (const name of NAMES) {
    for (const folder of folders) {
      const path = join(folder, name);
      try {
        accessSync(path, constants.X_OK);
        return path;
      } catch {
        // not in this folder
      }
    }
  }
  return USUAL_PLACES.find(existsSync);
}

/**
 * For every browser that we start. Chromium prepares the popups of its address bar for each new context, a
 * second of work that nobody sees. The last such switch wins, so it repeats what Playwright turns off.
 */
export const chromiumArgs = [
  `--disable-features=${[
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    'AimEnabled',
    'AvoidCorsURLLoaderRestartOnRedirect',
    'AvoidUnnecessaryBeforeUnloadCheckSync',
    'DestroyProfileOnBrowserClose',
    'HttpsFirstBalancedModeAutoEnable',
    'HttpsUpgrades',
    'LensOverlay',
    'MediaRouter',
    'NetworkTimeServiceQuerying',
    'OptimizationHints',
    'PaintHolding',
    'PreconnectToSearch',
    'ThirdPartyStoragePartitioning',
  ].join(',')}`,
];

function apt(...args: string[]): boolean {
  const run = spawnSync(
    'apt-get',
    ['-qq', '-o', 'Acquire::Retries=3', '-o', 'DPkg::Lock::Timeout=120', ...args],
    {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    },
  );
  return run.status === 0;
}

/** Finds a Chromium, or installs one where this process may; fails with what to do. */
export async function ensureChromium(): Promise<string> {
  const found = findChromium();
  if (found) return found;
  if (process.env.VELTO_CHROMIUM) {
    throw new CommandFailure(
      `VELTO_CHROMIUM names ${process.env.VELTO_CHROMIUM}, and there is no such file.`,
    );
  }
  if (process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('No Chromium here yet: installing it with apt-get. This takes about a minute.');
    for (let attempt = 1; attempt <= 4; attempt++) {
      apt('update');
      if (apt('install', '-y', '--no-install-recommends', 'chromium')) break;
      if (attempt < 4) console.log('That did not work; trying again.');
      await wait(attempt * 2000);
    }
    const installed = findChromium();
    if (installed) return installed;
  }
  throw new CommandFailure(
    'This needs a Chromium browser, and none was found.\n' +
      'Install Chromium, Google Chrome or Microsoft Edge (Debian: apt-get install chromium),\n' +
      'or set VELTO_CHROMIUM to the full path of one.',
  );
}
