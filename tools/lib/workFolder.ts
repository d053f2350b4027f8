import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { join, resolve } from 'node:path';

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

function claim(folder: string): boolean {
  mkdirSync(folder, { recursive: true });
  const file = join(folder, 'in-use-by');
  for (let attempt = 0; attempt < 2; attempt++) {
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      process.once('exit', () => rmSync(file, { force: true }));
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      const owner = Number(readFileSync(file, 'utf8'));
      if (owner && isRunning(owner)) return false;
      // Its command was ended before it could tidy up.
      rmSync(file, { force: true });
    }
  }
  return false;
}

/**
 * A folder for a command's build and profile, kept for the next time. While one command uses it, a second one
 * of the same name gets another, so that they run side by side.
 */
export function claimFolder(name: string): string {
  for (let number = 1; ; number++) {
    const folder = resolve('.local', number === 1 ? name : `${name}-${number}`);
    if (claim(folder)) return folder;
  }
}

function isFree(port: number): Promise<boolean> {
  return new Promise(done => {
    const probe = createServer();
    probe.once('error', () => done(false));
    probe.listen(port, '127.0.0.1', () => probe.close(() => done(true)));
  });
}

/** The port that was used in this folder before, or another free one: browsers keep what they store by port. */
export async function usualPort(folder: string, name: string): Promise<number> {
  const file = join(folder, `${name}-port`);
  let port = 0;
  try {
    port = Number(readFileSync(file, 'utf8'));
  } catch {
    // the first time
  }
  if (!port || !(await isFree(port))) {
    port = await new Promise<number>((done, fail) => {
      const probe = createServer();
      probe.once('error', fail);
      probe.listen(0, '127.0.0.1', () => {
        const address = probe.address();
        probe.close(() => done(typeof address === 'object' && address ? address.port : 0));
      });
    });
    writeFileSync(file, String(port));
  }
  return port;
}
