import { relative } from 'node:path';
import { brokenServerFiles } from '#servers/main';
import { CommandFailure } from './lib/CommandFailure.ts';
import { datesInWords } from './lib/datesInWords.ts';
import { wrongDirections } from './lib/directions.ts';
import { readOptions } from './lib/options.ts';
import { runTool } from './lib/tool.ts';

const USAGE = `npm run check [-- FOLDER ...] [--fix]
    types, lint, import directions and format; with folders, tells only of those`;

/** Each finding with the lines that explain it. */
export function findingsIn(output: string, folders: string[]): string[] {
  const findings: string[] = [];
  for (const line of output.split('\n')) {
    if (/^\S.*\(\d+,\d+\): /.test(line) || /^error /.test(line)) findings.push(line);
    else if (line.trim() && findings.length > 0) findings[findings.length - 1] += `\n${line}`;
  }
  if (folders.length === 0) return findings;
  return findings.filter(each =>
    folders.some(folder => each.startsWith(`${folder}/`) || each.startsWith(`${folder}(`)),
  );
}

/** What there is to mend, as a text; empty when all is fine. */
export async function check(folders: string[] = [], fix = false): Promise<string> {
  const places = folders.map(folder => relative('.', folder).replaceAll('\\', '/')).filter(Boolean);
  const [types, lint, servers] = await Promise.all([
    runTool('typescript', 'tsc', ['--pretty', 'false']),
    runTool('@biomejs/biome', 'biome', [
      'check',
      '--colors=off',
      '--max-diagnostics=30',
      ...(fix ? ['--write'] : []),
      ...places,
    ]),
    // They run without a browser here: one that reaches a component works in tests and is missing afterwards.
    brokenServerFiles(),
  ]);
  const findings = findingsIn(types.output, places);
  const everywhere = findingsIn(types.output, []);
  // The compiler itself could fail, without a word about any file.
  if (!types.ok && everywhere.length === 0) findings.push(types.output || 'tsc failed.');
  // A file that can't be parsed keeps it from looking at the types of all others.
  if (
    findings.length === 0 &&
    everywhere.length > 0 &&
    everywhere.every(each => / error TS1\d{3}: /.test(each))
  )
    findings.push(`No types were checked, because of this elsewhere: ${everywhere[0]}`);
  findings.push(
    ...[...wrongDirections(), ...datesInWords()].filter(
      each => places.length === 0 || places.some(place => each.includes(`${place}/`)),
    ),
  );
  findings.push(...servers);
  const hidden = findings.length - 60;
  if (hidden > 0) findings.splice(60, hidden, `... and ${hidden} more errors in the types.`);
  // Format comes in long pieces: what nobody mends but a person stands last, where people begin to read.
  return [...(lint.ok ? [] : [lint.output]), ...findings].join('\n');
}

export async function run(args: string[]): Promise<void> {
  const { flags, words } = readOptions(args, [], ['fix'], USAGE);
  const start = performance.now();
  const problems = await check(words, flags.has('fix'));
  const hint = flags.has('fix') ? '' : ' With --fix, format and the order of imports mend themselves.';
  if (problems) throw new CommandFailure(`${problems}\n\nThere is something to mend above.${hint}`);
  console.log(`Types, lint and format are fine (${((performance.now() - start) / 1000).toFixed(1)} s).`);
}
