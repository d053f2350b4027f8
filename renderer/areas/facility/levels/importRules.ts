import type { LevelImportPreview, LevelImportRow, LevelScheme } from '#core/access/policyRecords';
import { plural } from './levelRules';

/** The text as it is sent: without comments, one line feed at the end of each line. */
export const importText = (text: string): string =>
  text
    .split(/\r\n|\r|\n/)
    .filter(line => !line.trim().startsWith('#'))
    .join('\n');

/** A file to begin with, and below it which levels there are. */
export function importTemplate(schemes: readonly LevelScheme[]): string {
  const [first] = schemes;
  const code = first?.schemeCode ?? 'PNG_NHSS';
  const level = (first?.levels.at(-2) ?? first?.levels.at(-1))?.levelCode || 'L5';
  const lines = [
    'facilityName,licenseNumber,levelScheme,serviceLevel,reason',
    `Example Provincial Hospital,,${code},${level},Ministry gazette 2026/14`,
    `,LIC-12345,${code},3,`,
    '',
    '# Valid levels per scheme (delete these lines before importing):',
    ...schemes.map(({ schemeCode, levels }) => {
      const named = levels.map(({ levelCode, label }) => `${levelCode}=${label}`);
      return `# ${schemeCode}: ${named.join('; ')}`;
    }),
  ];
  return lines.map(line => `${line}\n`).join('');
}

/** Rows that somebody has to look at before the rest is applied. */
export const needsALook = ({ status, lost, keptReadOnly }: LevelImportRow): boolean =>
  status === 'error' || lost.length > 0 || keptReadOnly.length > 0;

/** What the question before an import says of its rows. */
export function importQuestion({ change, confirm, error }: LevelImportPreview, day: string): string {
  return [
    `${change} ${plural(change, 'facility changes', 'facilities change')} level`,
    day && ` on ${day}`,
    `, ${confirm} provisional level(s) confirmed now`,
    error > 0 && `, ${error} row(s) with errors skipped`,
    '.',
  ]
    .filter(Boolean)
    .join('');
}

const NAMED = 5;

/** Where nothing more can be recorded about patients who are there now: "Harbour Hospital: 157 admitted patients". */
export function leftReadOnly({ rows }: Pick<LevelImportPreview, 'rows'>): string[] {
  const hit = rows.filter(({ keptReadOnly }) => keptReadOnly.length > 0);
  const lines = hit.slice(0, NAMED).map(({ facilityName, ref, keptReadOnly }) => {
    const records = keptReadOnly.map(({ count, label }) => `${count ?? '?'} ${label}`);
    return `${facilityName || ref}: ${[...new Set(records)].join(', ')}`;
  });
  return hit.length > NAMED ? [...lines, `and ${hit.length - NAMED} more`] : lines;
}
