/*
 * Starts the platform's own opener as a separate process. The promise tells only whether that
 * process could be started, not what became of the address.
 */
import { spawn } from 'node:child_process';

/** The command that hands an address to the system's default browser. */
function command(url: string): [string, string[]] {
  if (process.platform === 'darwin') return ['open', [url]];
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', url]];
  return ['xdg-open', [url]];
}

export function openInSystem(url: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const [program, args] = command(url);
    const started = spawn(program, args, { detached: true, stdio: 'ignore' });
    started.once('error', reject);
    started.once('spawn', () => {
      // Lets the host exit while the opener still runs.
      started.unref();
      resolve();
    });
  });
}
