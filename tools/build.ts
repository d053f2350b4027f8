import { spawnSync } from 'node:child_process';
import { ensureHost } from '#app/build';
import { CommandFailure } from './lib/CommandFailure.ts';
import { readOptions } from './lib/options.ts';
import { buildPages } from './lib/pagesBuild.ts';

const USAGE = `npm run build [-- --out FOLDER]
    builds the pages into app/dist, or another folder, and the host into app/out

npm run build -- --installers [--win] [--mac] [--linux]
    makes the installers, for this system or the ones named`;

export async function run(args: string[]): Promise<void> {
  const { values, flags } = readOptions(args, ['out'], ['installers', 'win', 'mac', 'linux'], USAGE);
  if (flags.has('installers')) {
    const systems = ['win', 'mac', 'linux'].filter(name => flags.has(name)).map(name => `--${name}`);
    const made = spawnSync(process.execPath, ['app/installer/build.mjs', ...systems], { stdio: 'inherit' });
    if (made.status !== 0) throw new CommandFailure('The installers were not made.');
    return;
  }
  const start = performance.now();
  const outDir = values.out ?? 'app/dist';
  await Promise.all([buildPages({ outDir }), ensureHost()]);
  console.log(
    `Built the pages into ${outDir} and the host (${((performance.now() - start) / 1000).toFixed(1)} s).`,
  );
}
