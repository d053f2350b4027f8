import { cp, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type InlineConfig, type Rolldown } from 'vite';
import { readBuildSettings } from './src/main/buildSettingsOf.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Where the bundled host lies; installed applications and Electron start its "main.cjs". */
export const hostFolder = join(root, 'app/out/host');

export interface HostBuild {
  outDir?: string;
  /** For an installed application: fixes the build settings of the environment in the code. */
  installed?: boolean;
}

function shared(installed: boolean): InlineConfig {
  const settings = installed ? readBuildSettings(process.env) : null;
  return {
    root,
    configFile: false,
    mode: installed ? 'production' : 'development',
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    define: {
      __BUILD_SETTINGS__: JSON.stringify(settings),
      'process.env.NODE_ENV': JSON.stringify(installed ? 'production' : 'development'),
    },
  };
}

// Unbundled, the logger and the updater would load npm's "electron", which starts a download.
function hostConfig(installed: boolean): InlineConfig {
  return {
    ...shared(installed),
    ssr: { noExternal: true, external: ['electron'] },
    build: {
      write: false,
      ssr: join(root, 'app/src/main/main.ts'),
      target: 'node20',
      rolldownOptions: {
        output: { format: 'cjs', entryFileNames: 'main.cjs', chunkFileNames: '[name]-[hash].cjs' },
      },
    },
  };
}

function bridgeConfig(installed: boolean): InlineConfig {
  return {
    ...shared(installed),
    build: {
      write: false,
      minify: false,
      lib: { entry: join(root, 'app/src/main/bridge.ts'), formats: ['cjs'], fileName: () => 'bridge.cjs' },
      rolldownOptions: { external: ['electron'] },
    },
  };
}

/** Another command may be reading the former file: a new one takes its place in one step. */
async function put(folder: string, name: string, content: string | Uint8Array): Promise<void> {
  const file = join(folder, name);
  await mkdir(dirname(file), { recursive: true });
  const draft = `${file}.${process.pid}.new`;
  await writeFile(draft, content);
  await rename(draft, file);
}

/** Bundles the host and the bridge that its pages receive. */
async function buildHost({ outDir = hostFolder, installed = false }: HostBuild = {}): Promise<string> {
  if (installed && !process.env.VELTO_STORE_KEY) {
    throw new Error('An installed application needs VELTO_STORE_KEY, the key of its settings store.');
  }
  const built = await Promise.all(
    [hostConfig(installed), bridgeConfig(installed)].map(config => build(config)),
  );
  const parts = (built.flat() as Rolldown.RolldownOutput[]).flatMap(each => each.output);
  // The entry last: whoever finds it finds the rest.
  for (const part of parts.reverse()) {
    await put(outDir, part.fileName, part.type === 'chunk' ? part.code : part.source);
  }
  return resolve(outDir);
}

async function newestChange(path: string): Promise<number> {
  const found = await stat(path).catch(() => undefined);
  if (!found?.isDirectory()) return found?.mtimeMs ?? 0;
  const names = await readdir(path);
  return Math.max(0, ...(await Promise.all(names.map(name => newestChange(join(path, name))))));
}

let ensuring: Promise<string> | undefined;

/** Bundles the host for development, unless the one that is there is newer than its sources. */
export function ensureHost(): Promise<string> {
  // Two at once in one process would take each other's drafts.
  ensuring ??= bundleIfChanged().finally(() => {
    ensuring = undefined;
  });
  return ensuring;
}

async function bundleIfChanged(): Promise<string> {
  const sources = ['app/src', 'app/build.ts', 'package-lock.json', 'renderer/core/config'].map(path =>
    join(root, path),
  );
  const rules = ['pageDocument.ts', 'pagePolicy.ts', 'pageTable.ts'].map(name =>
    join(root, 'renderer/pages', name),
  );
  const changed = Math.max(...(await Promise.all([...sources, ...rules].map(newestChange))));
  const made = await Promise.all(
    ['main.cjs', 'bridge.cjs'].map(name => newestChange(join(hostFolder, name))),
  );
  return Math.min(...made) > changed ? hostFolder : buildHost();
}

/** Puts an installed application's files together: the host with its build settings, and the built pages. */
export async function buildInstalled(
  distPath: string,
  outDir = join(root, 'app/out/installed'),
): Promise<string> {
  await rm(outDir, { recursive: true, force: true });
  await buildHost({ outDir: join(outDir, 'host'), installed: true });
  await cp(distPath, join(outDir, 'dist'), { recursive: true });
  const { name, productName, version, description } = JSON.parse(
    await readFile(join(root, 'package.json'), 'utf8'),
  ) as Record<string, string>;
  const manifest = { name, productName, version, description, author: 'Velto', main: 'host/main.cjs' };
  await writeFile(join(outDir, 'package.json'), JSON.stringify(manifest, null, 2));
  return outDir;
}
