import { ensurePages } from './lib/ensurePages.ts';
import { showApplication } from './lib/showApplication.ts';
import { claimFolder } from './lib/workFolder.ts';

export async function run(args: string[]): Promise<void> {
  const folder = claimFolder('start');
  console.log('Starting Velto with its sample hospital ...');
  await showApplication({ folder, distPath: await ensurePages(folder), args });
}
