import { ensurePages } from './lib/ensurePages.ts';
import { readOptions } from './lib/options.ts';
import { showApplication } from './lib/showApplication.ts';
import { claimFolder } from './lib/workFolder.ts';

const USAGE = `npm start [-- LINK]
    opens the application with a sample hospital; LINK is an invitation, velto-surveillance://setup?...`;

export async function run(args: string[]): Promise<void> {
  const { words } = readOptions(args, [], [], USAGE);
  const folder = claimFolder('start');
  console.log('Starting Velto with its sample hospital ...');
  await showApplication({ folder, distPath: await ensurePages(folder), args: words });
}
