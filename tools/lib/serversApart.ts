import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { build } from 'vite';

const ENTRY = 'tools/lib/serversAlone.ts';

async function address(servers: ChildProcess): Promise<string> {
  const [told] = await Promise.race([once(servers, 'message'), once(servers, 'exit')]);
  if (typeof told !== 'string') throw new Error('The local servers did not start. See above.');
  return told;
}

/**
 * Starts the local servers in processes of their own: a single one, asked by all tests at once, makes them wait for each
 * other. They are built into `folder` first, which takes less time than reading their files in each of them.
 */
export async function startServersApart(folder: string, count: number) {
  const outDir = join(folder, 'servers');
  await build({
    configFile: false,
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    build: { ssr: ENTRY, outDir, emptyOutDir: true, target: 'node20', minify: false },
  });
  const processes = Array.from({ length: count }, () => fork(join(outDir, 'serversAlone.js')));
  return {
    addresses: await Promise.all(processes.map(address)),
    close: () => {
      for (const each of processes) each.kill();
    },
  };
}
