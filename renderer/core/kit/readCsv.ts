import Papa from 'papaparse';

const guarded = /^'(?=\s*[=+\-@\t\r])/;

export interface CsvTable {
  fields: string[];
  rows: Record<string, string>[];
  /** In which line of the file each row stands. */
  lines: number[];
  /** What could not be read, with its line: such a file is better mended than half imported. */
  problems: string[];
}

/**
 * What stands between cells. Where people write "1,5", their spreadsheets put semicolons there: only the headings hold
 * no such numbers.
 */
function separatorOf(text: string): string {
  const [headings = ''] = text.replace(/"[^"]*"/g, 'x').match(/^.*\S.*$/m) ?? [];
  const counted = [';', '\t', '|', ','].map(sign => ({ sign, times: headings.split(sign).length }));
  return counted.reduce((most, each) => (each.times > most.times ? each : most)).sign;
}

/** Reads a CSV file with a line of headings; commas, semicolons and tabs are told apart by themselves. */
export function parseCsv(text: string): CsvTable {
  // Some programs name the separator in a line of its own.
  const [first = '', named] = /^\ufeff?(?:sep=(.)\r?\n)?/i.exec(text) ?? [];
  const table = text.slice(first.length);
  const above = named ? 3 : 2;
  const { data, meta, errors } = Papa.parse<Record<string, string>>(table, {
    header: true,
    delimiter: named ?? separatorOf(table),
    transformHeader: heading => heading.trim(),
    transform: cell => cell.replace(guarded, '').trim(),
  });
  // More cells than headings: papaparse keeps them in a list that is no text.
  const all = data.map(({ __parsed_extra, ...row }) => row as Record<string, string>);
  const isBlank = (row: number) =>
    row in data && Object.values(data[row]!).every(cell => String(cell) === '');
  const lines = [...all.keys()].filter(row => !isBlank(row));
  return {
    fields: meta.fields ?? [],
    rows: lines.map(row => all[row]!),
    lines: lines.map(row => row + above),
    problems: errors
      // Of quotes papaparse tells the row as if the headings were one, too.
      .map(({ type, row, message }) => ({
        row: type === 'Quotes' && row !== undefined ? row - 1 : row,
        message,
      }))
      .filter(({ row }) => row === undefined || !isBlank(row))
      .map(({ row, message }) => (row === undefined ? message : `Line ${row + above}: ${message}`)),
  };
}

/** A cell by its heading, however that is spelled: people write "special diet" and "Special Diet". */
export function cellsByName(row: Record<string, string>): (heading: string) => string {
  const cells = new Map(Object.entries(row).map(([heading, cell]) => [heading.toLowerCase(), cell]));
  return heading => cells.get(heading.toLowerCase()) ?? '';
}

/** Why a table must not be taken as it was read. Excel leaves out the last empty cells of a row, which harms nobody. */
export const misreadIn = ({ problems }: CsvTable): string =>
  problems
    .filter(problem => !problem.includes('Too few fields'))
    .slice(0, 3)
    .join('. ');
