/*
 * Reads a comma-separated file of medicines into rows for import and words the server's answer to
 * a trial of that import. readMedicines checks the file as a whole and throws a sentence for the
 * user, but leaves single rows unjudged. The verdict on a row comes back from the server as an
 * action, which importReportOf and importConcernsOf split between rows left out and rows taken in
 * with a remark.
 */
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { readFilledRows } from '#core/kit/csvRows';
import type { ImportReport } from '#ui/files/ImportDialog';
import type { DrugImport } from '../services/pharmacyService';

/**
 * In small letters, each of these headings is also an alias below, so a file that starts with this
 * line is understood by readMedicines.
 */
export const MEDICINES_CSV_HEADER =
  'Generic Name,Brand Name,Strength,Dosage Form,ATC Code,AWaRe,Status,Restriction Rule';

/** The headings under which each field of an import may stand. */
const MEDICINES_CSV_ALIASES: Readonly<Record<string, readonly string[]>> = {
  genericName: [
    ...['generic name', 'genericname', 'generic', 'inn', 'drug name', 'drugname', 'drug', 'name'],
    ...['medicine', 'medicine name'],
  ],
  brandName: ['brand name', 'brandname', 'brand', 'trade name'],
  strength: ['strength'],
  dosageForm: ['dosage form', 'dosageform', 'form'],
  atcCode: ['atc code', 'atccode', 'atc'],
  aware: ['aware', 'aware group', 'aware category'],
  status: ['status', 'formulary status'],
  restrictionRule: ['restriction rule', 'restriction', 'rule'],
};

const MOST = 5_000;

/** The medicines of a file; fails with the sentence to show when it can't be imported. */
export function readMedicines(text: string): Fields[] {
  // Looks at the first line alone, since semicolons may well occur in later text. A heading line
  // with both signs passes and is read as comma-separated.
  const [first = ''] = text.split(/\r?\n/, 1);
  if (first.includes(';') && !first.includes(','))
    throw new Error('This file is separated by semicolons. Save it with commas.');
  const [header, ...lines] = readFilledRows(text);
  if (!header || lines.length === 0)
    throw new Error('The file needs a header row and at least one medicine.');
  const headings = header.map(cell => cell.trim().toLowerCase());
  // Searching the headings, not the aliases, makes the leftmost matching column win. A field
  // without a column gets -1.
  const places = Object.entries(MEDICINES_CSV_ALIASES).map(
    ([field, names]) => [field, headings.findIndex(heading => names.includes(heading))] as const,
  );
  // Relies on genericName being the first key of the aliases; moving it would make another column
  // compulsory.
  if (places[0]![1] === -1)
    throw new Error(`No "Generic Name" column found. Expected header: ${MEDICINES_CSV_HEADER}`);
  if (lines.length > MOST)
    throw new Error(`At most ${MOST.toLocaleString('en')} medicines per import. Split the file.`);
  return lines.map(cells => {
    // The name is present even when empty, so a nameless row still goes out and can be reported.
    // Other empty cells leave no field, and a column at -1 reads as empty too.
    const row: Fields = { genericName: '' };
    for (const [field, at] of places) {
      const cell = (cells[at] ?? '').trim();
      if (cell) row[field] = cell;
    }
    return row;
  });
}

const IMPORT_ROW_ACTIONS: Readonly<Record<string, string>> = {
  add: 'Add',
  update: 'Update',
  unchanged: 'No change',
  duplicate: 'Repeated in file',
  invalid: 'Problem',
};

/** What rows that are taken in do besides, such as ending a restriction: somebody has to agree to it. */
export const importConcernsOf = ({ rows = [] }: DrugImport): string[] =>
  rows
    .filter(({ action, reason }) => ['add', 'update'].includes(asText(action)) && asText(reason))
    .map(({ reason }) => asText(reason));

/** What the server says of a trial; only rows that are left out are listed. */
export function importReportOf({ summary = {}, rows = [] }: DrugImport): ImportReport {
  const count = (name: keyof typeof summary) => asNumber(summary[name]) ?? 0;
  // Repeated and invalid rows are added up as skipped: 2 and 1 give "3 skipped", while 0 leaves
  // that part out of the sentence.
  const skipped = count('invalid') + count('duplicate');
  return {
    ready: count('add') + count('update'),
    summary: `${count('add')} to add · ${count('update')} to update · ${count('unchanged')} unchanged${skipped > 0 ? ` · ${skipped} skipped` : ''}`,
    rows: rows
      .filter(({ action }) => action === 'invalid' || action === 'duplicate')
      .map(({ line, genericName, action, reason }) => ({
        line: line ?? 0,
        name: asText(genericName) || '(empty)',
        text: `${IMPORT_ROW_ACTIONS[asText(action)]}: ${asText(reason)}`,
        wrong: true,
      })),
  };
}
