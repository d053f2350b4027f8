import { createHash } from 'node:crypto';
import type { Fields } from '#servers/kit/table';
import { csvText } from '../csv';

export function csvOf(
  rows: readonly Fields[],
  columns: Readonly<Record<string, string>>,
  words: Readonly<Record<string, (value: string) => string>> = {},
): string {
  const lines = rows.map(row =>
    Object.keys(columns).map(name => words[name]?.(String(row[name] ?? '')) ?? row[name]),
  );
  return csvText([Object.values(columns), ...lines]);
}

/** How far the dates of one participant move: always the same way, and nobody can tell how far. */
export function dateShift(studyCode: string, secret: string, most: number): (moment: unknown) => string {
  const number = createHash('sha256').update(`${secret}/${studyCode}`).digest().readUInt32LE();
  const days = 1 + (number % most);
  return moment => {
    const time = Date.parse(String(moment));
    return Number.isNaN(time) ? '' : new Date(time - days * 86_400_000).toISOString().slice(0, 10);
  };
}
