import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

/** The script behind a command of an installed package, so that no shell stands between. */
function scriptOf(packageName: string, command: string): string {
  const file = resolve('node_modules', packageName, 'package.json');
  const { bin } = JSON.parse(readFileSync(file, 'utf8')) as { bin: string | Record<string, string> };
  return join(dirname(file), typeof bin === 'string' ? bin : (bin[command] ?? ''));
}

export interface ToolResult {
  ok: boolean;
  output: string;
}

/** Runs a package's command; with `show`, what it prints is seen as it comes. */
export function runTool(
  packageName: string,
  command: string,
  args: string[],
  { show = false, env = {} }: { show?: boolean; env?: Record<string, string> } = {},
): Promise<ToolResult> {
  return new Promise((done, fail) => {
    const child = spawn(process.execPath, [scriptOf(packageName, command), ...args], {
      stdio: ['ignore', show ? 'inherit' : 'pipe', show ? 'inherit' : 'pipe'],
      env: { ...process.env, ...env },
    });
    const output: string[] = [];
    child.stdout?.on('data', data => output.push(String(data)));
    child.stderr?.on('data', data => output.push(String(data)));
    // Whoever ends this command means the tool as well.
    const end = () => {
      child.once('close', () => process.exit(143));
      child.kill();
    };
    process.once('SIGTERM', end);
    child.on('error', fail);
    child.on('close', code => {
      process.off('SIGTERM', end);
      done({ ok: code === 0, output: output.join('') });
    });
  });
}
