import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { format } from 'node:util';
import { compileFunction } from 'node:vm';

export interface HostProcessOptions {
  electron: object;
  environment: Record<string, string | undefined>;
  /** The command line behind the program's name. */
  args: string[];
  /** The version of what stands in for Electron. */
  runtimeVersion: string;
  /** Where an installed application finds the address of its updates. */
  resourcesPath: string;
  onLog: (line: string) => void;
  onExit: () => void;
}

/**
 * A `process` for the host alone. Several hosts may run in one process, and their last-resort loggers must
 * not swallow what goes wrong around them.
 */
function ownProcess({
  environment,
  args,
  runtimeVersion,
  resourcesPath,
  onExit,
}: HostProcessOptions): NodeJS.Process {
  const values: Record<string, unknown> = {
    env: { ...process.env, ...environment },
    argv: [process.execPath, 'velto', ...args],
    versions: { ...process.versions, electron: runtimeVersion },
    resourcesPath,
    on: () => process,
    exit: onExit,
  };
  const own = Object.create(process) as NodeJS.Process;
  for (const [name, value] of Object.entries(values)) Object.defineProperty(own, name, { value });
  return own;
}

function ownConsole(onLog: (line: string) => void): object {
  const write = (...values: unknown[]) => onLog(format(...values));
  return {
    log: write,
    info: write,
    warn: write,
    error: write,
    debug: write,
    verbose: write,
    context: undefined,
  };
}

/** Runs the bundled host with our modules under the name "electron", and gives what it exports. */
export function runHost(file: string, options: HostProcessOptions): Record<string, unknown> {
  const loaded = new Map<string, { exports: Record<string, unknown> }>();
  const hostProcess = ownProcess(options);
  const hostConsole = ownConsole(options.onLog);
  const nodeRequire = createRequire(file);

  function load(path: string): Record<string, unknown> {
    const known = loaded.get(path);
    if (known) return known.exports;
    const module = { exports: {} as Record<string, unknown> };
    loaded.set(path, module);
    const run = compileFunction(
      readFileSync(path, 'utf8'),
      ['module', 'exports', 'require', '__filename', '__dirname', 'process', 'console'],
      { filename: path },
    );
    const require = (name: string): unknown => {
      if (name === 'electron') return options.electron;
      return name.startsWith('.') ? load(join(dirname(path), name)) : nodeRequire(name);
    };
    run(module, module.exports, require, path, dirname(path), hostProcess, hostConsole);
    return module.exports;
  }

  return load(file);
}
