import { resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { build, type Rolldown } from 'vite';
import { type ServedFile, type StaticServer, serveFiles } from './staticServer.ts';
import { tolerateMissing } from './tolerateMissing.ts';

interface OneOffPage {
  title: string;
  /** TypeScript or JavaScript that the page runs. */
  code: string;
  /** Written into the page for `#core/config/settings`. */
  settings?: object;
  /** A file outside the project whose imports are to count as if it lay inside. */
  guest?: string;
  production?: boolean;
}

const ENTRY = 'virtual:one-off-page';

/** Builds a page of a few lines in memory: its files by their paths, the document under "/". */
export async function buildOneOffPage(page: OneOffPage): Promise<Map<string, ServedFile>> {
  // A .tsx name inside the project, so that the aliases of tsconfig.json hold for it.
  const entry = resolve('renderer/one-off-page.tsx');
  const before = process.env.NODE_ENV;
  if (page.production) process.env.NODE_ENV = 'production';
  const result = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    plugins: [
      react(),
      !page.production && tolerateMissing(),
      {
        name: 'one-off-page',
        enforce: 'pre',
        resolveId(id, importer) {
          if (id === ENTRY) return entry;
          // Only tests have it; what runs here is told the address of the servers in another way.
          if (id === 'vitest') return '\0vitest';
          const foreign = importer === page.guest && !id.startsWith('.') && id !== page.guest;
          return page.guest && foreign ? this.resolve(id, entry) : undefined;
        },
        load: id =>
          id === entry
            ? page.code
            : id === '\0vitest'
              ? `export const inject = () => globalThis.veltoServers;
                 export const onTestFinished = () => {};
                 export const TestRunner = { getCurrentTest: () => undefined };`
              : undefined,
      },
    ],
    build: {
      write: false,
      minify: Boolean(page.production),
      target: 'chrome130',
      reportCompressedSize: false,
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: {
        input: ENTRY,
        output: { entryFileNames: 'entry.js' },
      },
    },
  }).finally(() => {
    process.env.NODE_ENV = before;
  })) as Rolldown.RolldownOutput;

  const files = new Map<string, ServedFile>();
  for (const part of result.output) {
    files.set(`/${part.fileName}`, { body: part.type === 'chunk' ? part.code : part.source });
  }
  const styles = [...files.keys()].filter(name => name.endsWith('.css'));
  const data = JSON.stringify(page.settings ?? {}).replaceAll('<', '\\u003c');
  files.set('/', {
    body: `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${page.title}</title>
      ${styles.map(name => `<link rel="stylesheet" href="${name}">`).join('')}
      <script type="application/json" id="velto-settings">${data}</script>
      <link rel="icon" href="data:,"><script type="module" src="/entry.js"></script></head>
      <body><div id="root"></div></body></html>`,
  });
  return files;
}

/** Serves such a page on a port of its own. */
export async function serveOneOffPage(page: OneOffPage): Promise<StaticServer> {
  const files = await buildOneOffPage(page);
  return serveFiles(name => files.get(name));
}
