import { toCsv } from '../files/csv';
import type { CellValue } from '../table/tableRules';

/** One part of a report as its file holds it. */
export interface FilePart {
  title: string;
  /** Of which time its figures are. */
  time: string;
  headings: readonly string[];
  /** Nothing where it is not loaded: the file says so, and holds no zero in its place. */
  rows?: readonly (readonly CellValue[])[];
}

/** A whole report as one CSV file, part under part. */
export function reportCsv(parts: readonly FilePart[]): string {
  const lines = parts.flatMap(({ title, time, headings, rows }, at): (readonly CellValue[])[] => [
    ...(at > 0 ? [[]] : []),
    [title, time],
    ...(rows ? [headings, ...rows] : [['Could not be loaded']]),
  ]);
  const width = Math.max(1, ...lines.map(line => line.length));
  const [first = [], ...others] = lines;
  const cell = (index: number) => (line: readonly CellValue[]) => line[index];
  return toCsv(
    others,
    Array.from({ length: width }, (_, index) => ({ title: String(first[index] ?? ''), value: cell(index) })),
  );
}
