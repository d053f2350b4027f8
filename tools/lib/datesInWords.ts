import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

// Of `value: row => formatDay(row.at)`, also behind a question: `(row.at ? formatDay(row.at) : 'None')`.
const WORDED = /\bvalue: (?:\w+|\([^()]*\)) =>\s+\(?(?:[^?,;{}\n]+ \? )?format(?:Day|DateTime|Time)\(/g;

/** Columns that hold a date in words: sorted by those, 20 January stands before 27 December. */
export function datesInWords(root = 'renderer'): string[] {
  return readdirSync(root, { recursive: true, withFileTypes: true })
    .filter(({ name }) => name.endsWith('.tsx'))
    .flatMap(({ parentPath, name }) => {
      const file = join(parentPath, name);
      const text = readFileSync(file, 'utf8');
      return [...text.matchAll(WORDED)].map(({ index }) => {
        const line = text.slice(0, index).split('\n').length;
        return `${file}(${line}): sorts and exports a date by its words: take dayColumn or momentColumn of #ui/table/columns`;
      });
    });
}
