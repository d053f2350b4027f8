import { rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { findingsIn } from './check';
import { take } from './lib/measures';
import { claimFolder } from './lib/workFolder';

const name = `test-${process.pid}`;
const folders: string[] = [];
const claim = () => {
  const folder = claimFolder(name);
  folders.push(folder);
  return folder;
};
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

test('commands side by side get folders of their own, and one that died gives its back', () => {
  const first = claim();
  const second = claim();
  expect([first, second].map(folder => basename(folder))).toEqual([name, `${name}-2`]);
  // No process has this number: it is above what systems give.
  writeFileSync(join(first, 'in-use-by'), '999999999');
  expect(claim()).toBe(first);
});

test('a check of some folders tells of those alone, with every line of a finding', () => {
  const output = [
    "renderer/ui/a.ts(1,2): error TS2322: Type 'A' is not assignable to type 'B'.",
    "  Types of property 'x' are incompatible.",
    'renderer/ui-kit/b.ts(3,4): error TS2304: Cannot find name.',
    '',
  ].join('\n');
  expect(findingsIn(output, ['renderer/ui'])).toEqual([output.split('\n').slice(0, 2).join('\n')]);
  expect(findingsIn(output, [])).toHaveLength(2);
});

test('a measure is judged by its median beside its reference', async () => {
  const durations = [0, 30, 30, 500];
  const measure = { name: 'opening', limit: 1.5, runs: 3, reference: () => 20 };
  expect(await take({ ...measure, run: () => durations.shift() })).toMatchObject({
    value: 30,
    reference: 20,
    within: true,
  });
  expect(await take({ ...measure, run: () => 31 })).toMatchObject({ within: false });
});
