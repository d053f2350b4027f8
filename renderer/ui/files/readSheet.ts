import { type CsvTable, parseCsv } from '#core/kit/readCsv';
import { fileText } from './fileText';

/** The rows of a CSV file by their headings, for `ImportDialog`. A file that can't be read whole is refused. */
export async function readSheet(file: File): Promise<CsvTable['rows']> {
  const { rows, problems } = parseCsv(await fileText(file));
  if (problems.length > 0) throw new Error(problems.slice(0, 3).join('. '));
  if (rows.length === 0) throw new Error('The file has no rows under its headings.');
  return rows;
}
