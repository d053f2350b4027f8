import { existsSync } from 'node:fs';
import { relative, resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { build, type Rolldown } from 'vite';
import { CommandFailure } from './CommandFailure.ts';
import { type ServedFile, type StaticServer, serveFiles } from './staticServer.ts';

const ENTRY = 'virtual:component-page';

function entryCode(file: string, exportName: string | undefined): string {
  return `
    import { createElement, StrictMode } from 'react';
    import { createRoot } from 'react-dom/client';
    import { VeltoProvider } from ${JSON.stringify(resolve('renderer/ui/theme/VeltoProvider.tsx'))};
    import * as examples from ${JSON.stringify(file)};
    const wanted = ${JSON.stringify(exportName ?? '')};
    const name = wanted || Object.keys(examples).find(each => /^[A-Z]/.test(each)) || 'default';
    const Example = examples[name];
    if (!Example) throw new Error('No component ' + name + '; there are: ' + Object.keys(examples).join(', '));
    const page = createElement(VeltoProvider, null, createElement(Example));
    createRoot(document.getElementById('root')).render(createElement(StrictMode, null, page));
  `;
}

/** Builds one exported component in memory, inside the theme, and serves it as a page of its own. */
export async function serveComponent(file: string, settings: object): Promise<StaticServer> {
  const [path = '', exportName] = file.split('#');
  const full = resolve(path);
  if (!existsSync(full)) throw new CommandFailure(`There is no file ${path}.`);
  // A .tsx name inside the project, so that the aliases of tsconfig.json hold for it.
  const entry = resolve('renderer/component-page.tsx');
  const result = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    plugins: [
      react(),
      {
        name: 'component-page',
        enforce: 'pre',
        resolveId(id, importer) {
          if (id === ENTRY) return entry;
          // An example may lie anywhere, e.g. in /tmp: its imports count as if it lay in the project.
          return importer === full && !id.startsWith('.') && id !== full
            ? this.resolve(id, entry)
            : undefined;
        },
        load: id => (id === entry ? entryCode(full, exportName) : undefined),
      },
    ],
    build: {
      write: false,
      minify: false,
      reportCompressedSize: false,
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: { input: ENTRY, output: { entryFileNames: 'entry.js' } },
    },
  })) as Rolldown.RolldownOutput;

  const files = new Map<string, ServedFile>();
  for (const part of result.output) {
    files.set(`/${part.fileName}`, { body: part.type === 'chunk' ? part.code : part.source });
  }
  const styles = [...files.keys()].filter(name => name.endsWith('.css'));
  const data = JSON.stringify(settings).replaceAll('<', '\\u003c');
  files.set('/', {
    body: `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${relative('.', full)}</title>
      ${styles.map(name => `<link rel="stylesheet" href="${name}">`).join('')}
      <script type="application/json" id="velto-settings">${data}</script>
      <link rel="icon" href="data:,"><script type="module" src="/entry.js"></script></head><body><div id="root"></div></body></html>`,
  });
  return serveFiles(name => files.get(name));
}
