import { join } from 'node:path';
import { buildInstalled, ensureHost } from '#app/build';
import type { PageSettings } from '#pages/pageDocument';
import { CommandFailure } from './lib/CommandFailure.ts';
import { readOptions } from './lib/options.ts';
import { buildPages } from './lib/pagesBuild.ts';
import { runTool } from './lib/tool.ts';

const USAGE = `npm run build [-- --out FOLDER]
    builds the pages into app/dist, or another folder, and the host into app/out

npm run build -- --installers [--win] [--mac] [--linux]
    makes the installers, for this system or the ones named; needs in the environment:
    VELTO_STORE_KEY    the key of its settings store, lower-case words joined by hyphens
    VELTO_UPDATE_FEED  the https address where its updates are published
    VELTO_SETTINGS     the servers' addresses as JSON, by the names in renderer/core/config/settings.ts`;

function installedSettings(): PageSettings {
  const missing = ['VELTO_STORE_KEY', 'VELTO_UPDATE_FEED', 'VELTO_SETTINGS'].filter(
    name => !process.env[name],
  );
  if (missing.length > 0) throw new CommandFailure(`${missing.join(', ')} missing.\n\n${USAGE}`);
  // Whoever can change what a feed sends could hand out a program of their own as the next version.
  const feed = process.env.VELTO_UPDATE_FEED!;
  if (!URL.canParse(feed) || new URL(feed).protocol !== 'https:') {
    throw new CommandFailure(`VELTO_UPDATE_FEED must be an https address, not "${feed}".`);
  }
  try {
    return JSON.parse(process.env.VELTO_SETTINGS!) as PageSettings;
  } catch (error) {
    throw new CommandFailure(`VELTO_SETTINGS is not valid JSON: ${(error as Error).message}`);
  }
}

async function makeInstallers(systems: string[]): Promise<void> {
  const settings = installedSettings();
  const pages = join('app', 'out', 'pages');
  console.log('Building the pages and the host ...');
  await buildPages({ outDir: pages, settings });
  await buildInstalled(pages);
  const made = await runTool('electron-builder', 'electron-builder', ['--publish', 'never', ...systems], {
    show: true,
  });
  if (made.ok) return;
  throw new CommandFailure(
    'The installers were not made; the reason stands above. Where github.com cannot be reached, name a\n' +
      'mirror that has the program of Electron: ELECTRON_MIRROR.',
  );
}

export async function run(args: string[]): Promise<void> {
  const { values, flags } = readOptions(args, ['out'], ['installers', 'win', 'mac', 'linux'], USAGE);
  if (flags.has('installers')) {
    return makeInstallers(['win', 'mac', 'linux'].filter(name => flags.has(name)).map(name => `--${name}`));
  }
  const start = performance.now();
  const outDir = values.out ?? 'app/dist';
  await Promise.all([buildPages({ outDir }), ensureHost()]);
  console.log(
    `Built the pages into ${outDir} and the host (${((performance.now() - start) / 1000).toFixed(1)} s).`,
  );
}
