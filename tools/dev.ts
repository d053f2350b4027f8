import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { createServer } from 'vite';
import { pageDocument } from '#pages/pageDocument';
import { pageNames } from '#pages/pageTable';
import { readOptions } from './lib/options.ts';
import { packagesOfPages } from './lib/packagesOfPages.ts';
import { pageEntry } from './lib/pagesBuild.ts';
import { showApplication } from './lib/showApplication.ts';
import { claimFolder, usualPort } from './lib/workFolder.ts';

const USAGE = `npm run dev
    opens the application with its sample hospital; what is changed in the code shows at once`;

/** Serves the pages' code as it is written, and replaces what changes in the open page. */
async function serveCode(folder: string): Promise<string> {
  const port = await usualPort(folder, 'code');
  const origin = `http://127.0.0.1:${port}`;
  const server = await createServer({
    configFile: false,
    // The address and the accounts stand there.
    clearScreen: false,
    cacheDir: join(folder, 'packages'),
    resolve: { tsconfigPaths: true },
    plugins: [react()],
    optimizeDeps: { include: packagesOfPages, entries: pageNames.map(pageEntry) },
    server: {
      port,
      strictPort: true,
      host: '127.0.0.1',
      // The pages have an origin of their own, and load pictures and fonts from this one.
      origin,
      watch: { ignored: ['**/.local/**'] },
      cors: { origin: [/^http:\/\/([\w-]+\.)?localhost(:\d+)?$/, /^app:\/\//] },
    },
  });
  await server.listen();
  return origin;
}

export async function run(args: string[]): Promise<void> {
  const { words } = readOptions(args, [], [], USAGE);
  const folder = claimFolder('dev');
  const codeOrigin = await serveCode(folder);
  const distPath = join(folder, 'dist');
  for (const page of pageNames) {
    const entry = pageEntry(page).split(/[\\/]/).slice(-3).join('/');
    const scripts = ['@vite/client', '@id/@vitejs/plugin-react/preamble', `renderer/${entry}`];
    const files = { scripts: scripts.map(path => `${codeOrigin}/${path}`), styles: [] };
    await mkdir(join(distPath, page), { recursive: true });
    await writeFile(join(distPath, page, 'index.html'), pageDocument(page, files, {}));
  }
  await showApplication({ folder, distPath, args: words, settings: { codeOrigin } });
}
