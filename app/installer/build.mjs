// Builds the pages and the host, then makes the installers that this machine can make.
import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const root = dirname(dirname(dirname(fileURLToPath(import.meta.url))));
// The builder inherits this working directory, so it runs at the repository root wherever the
// command was typed.
process.chdir(root);

const missing = ['VELTO_STORE_KEY', 'VELTO_UPDATE_FEED', 'VELTO_SETTINGS'].filter(name => !process.env[name]);
if (missing.length > 0) {
  console.error(`An installed application needs ${missing.join(', ')} in the environment when it is built:
  VELTO_STORE_KEY    the key of its settings store, lower-case words joined by hyphens
  VELTO_UPDATE_FEED  the address where its updates are published
  VELTO_SETTINGS     the servers' addresses as JSON, by the names in renderer/core/config/settings.ts`);
  process.exit(1);
}

/**
 * Loads a TypeScript module through Vite, which also resolves the path aliases of tsconfig that a
 * plain import in Node.js would not know.
 */
const load = async file =>
  (await runnerImport(join(root, file), { configFile: false, root, resolve: { tsconfigPaths: true } }))
    .module;
const { buildPages } = await load('tools/lib/pagesBuild.ts');
const { buildInstalled } = await load('app/build.ts');
const pages = join(root, 'app/out/pages');
await buildPages({ outDir: pages, settings: JSON.parse(process.env.VELTO_SETTINGS) });
// Needs the pages finished, because it copies them into the application's "dist" folder next to
// the host.
await buildInstalled(pages);

const builder = createRequire(import.meta.url).resolve('electron-builder/cli.js');
const run = spawnSync(process.execPath, [builder, '--publish', 'never', ...process.argv.slice(2)], {
  stdio: 'inherit',
});
// The status is null when the builder was ended by a signal or could not start, and that counts as
// failure.
process.exit(run.status ?? 1);
