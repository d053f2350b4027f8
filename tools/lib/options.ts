import { parseArgs } from 'node:util';
import { CommandFailure } from './CommandFailure.ts';

interface Options {
  values: Record<string, string | undefined>;
  flags: Set<string>;
  words: string[];
}

/** Reads "--name value", "--flag" and plain words, and explains the command when they don't fit. */
export function readOptions(args: string[], names: string[], flags: string[], usage: string): Options {
  const options = Object.fromEntries([
    ...names.map(name => [name, { type: 'string' as const }]),
    ...[...flags, 'help'].map(name => [name, { type: 'boolean' as const }]),
  ]);
  try {
    const { values, positionals } = parseArgs({ args, options, allowPositionals: true });
    if ('help' in values) throw new CommandFailure(usage);
    const entries = Object.entries(values);
    return {
      values: Object.fromEntries(
        entries.filter(([, value]) => typeof value === 'string'),
      ) as Options['values'],
      flags: new Set(entries.filter(([, value]) => value === true).map(([name]) => name)),
      words: positionals,
    };
  } catch (error) {
    if (error instanceof CommandFailure) throw error;
    throw new CommandFailure(`${(error as Error).message}\n\n${usage}`);
  }
}

/** "1300x750" as width and height. */
export function readSize(text = '1440x900'): { width: number; height: number } {
  const [, width, height] = /^(\d+)x(\d+)$/.exec(text) ?? [];
  if (!width || !height) throw new CommandFailure(`A size looks like 1440x900, not "${text}".`);
  return { width: Number(width), height: Number(height) };
}
