/*
 * Checks the text rules around a level import: what is sent, what the template offers, and what is
 * said before the import is applied. The previews are built by levelImportPreviewOf from partial
 * data, so these cases also depend on it filling in what is left out. The rules under test then
 * only read those rows and counts.
 */
import { expect, test } from 'vitest';
import { levelImportPreviewOf, levelScheme } from '#core/access/policyRecords';
import { importQuestion, importTemplate, importText, leftReadOnly, needsALook } from './importRules';

test('comments and foreign line ends stay behind', () => {
  // The comment is found although it is indented, and the empty piece after the last line end
  // survives, which keeps the final line feed.
  expect(importText('a,b\r\n  # note\r\n1,2\r\n')).toBe('a,b\n1,2\n');
});

test('the template shows the levels that there are', () => {
  const scheme = levelScheme({
    schemeCode: 'WS',
    levels: [
      { levelValue: 1, levelCode: 'N1', label: 'National' },
      { levelValue: 2, levelCode: 'N2', label: 'Regional' },
    ],
  });
  // The example takes the last level but one, N1 of two here; the last '' comes from splitting
  // after the closing line feed.
  expect(importTemplate([scheme]).split('\n')).toEqual([
    'facilityName,licenseNumber,levelScheme,serviceLevel,reason',
    'Example Provincial Hospital,,WS,N1,Ministry gazette 2026/14',
    ',LIC-12345,WS,3,',
    '',
    '# Valid levels per scheme (delete these lines before importing):',
    '# WS: N1=National; N2=Regional',
    '',
  ]);
  // Without any scheme the example falls back to a fixed code and level.
  expect(importTemplate([])).toContain('Example Provincial Hospital,,PNG_NHSS,L5,');
});

test('who loses something, or is left out, is looked at; the question counts them', () => {
  const preview = levelImportPreviewOf({
    summary: { change: 1, confirm: 0, unchanged: 2, error: 2, keptReadOnly: 0 },
    checksum: 'x',
    rows: [
      { line: 2, status: 'unchanged' },
      { line: 3, status: 'change', lost: ['Research'] },
      { line: 4, status: 'error' },
    ],
  });
  expect(preview.rows.filter(needsALook).map(({ line }) => line)).toEqual([3, 4]);
  // A count of 0 confirmed is still said, while the errors are named only above 0.
  expect(importQuestion(preview, '1 Feb 2027')).toBe(
    '1 facility changes level on 1 Feb 2027, 0 provisional level(s) confirmed now, 2 row(s) with errors skipped.',
  );
});

test('a hospital that could record nothing more about its patients is named before the import', () => {
  const kept = (featureKey: string, count: number, label: string) => ({ featureKey, count, label });
  const { rows } = levelImportPreviewOf({
    summary: { change: 2 },
    checksum: 'x',
    rows: [
      { facilityName: 'Boera Aid Post', lost: ['Research'] },
      {
        facilityName: 'Harbour Hospital',
        keptReadOnly: [
          kept('ipd', 157, 'admitted patients'),
          kept('beds', 157, 'admitted patients'),
          kept('ot', 9, 'booked operations'),
        ],
      },
    ],
  });
  // Two modules hold the same 157 patients and give the same words, so they are said once; the aid
  // post loses a module but keeps no records read-only, so it isn't named.
  expect(leftReadOnly({ rows })).toEqual(['Harbour Hospital: 157 admitted patients, 9 booked operations']);
});
