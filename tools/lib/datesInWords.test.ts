import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { datesInWords } from './datesInWords';

test.each([
  ["{ id: 'at', title: 'At', value: row => formatDay(row.at) }", true],
  ["{ id: 'at', title: 'At', value: ({ at }) => (at ? formatDateTime(at, 'short') : '—') }", true],
  ['{ value: row =>\n    formatTime(row.at) }', true],
  ["{ value: row => row.at,\n  cell: row => (row.at ? formatDay(row.at) : '—') }", false],
  ['const dayOf = (value: string) => formatDay(value);', false],
  ["<StatTiles tiles={[{ label: 'Since', value: formatDay(since) }]} />", false],
])('%s', (text, isFound) => {
  const root = mkdtempSync(join(tmpdir(), 'velto-dates-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  writeFileSync(join(root, 'List.tsx'), `\n${text}`);
  expect(datesInWords(root)).toEqual(isFound ? [expect.stringContaining('List.tsx(2)')] : []);
});
