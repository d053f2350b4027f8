/*
 * Pins down the code-list rules with small inputs and exact expected texts: reading sheets,
 * summarising imports, changing and checking settings, capabilities, answer wrappers and typed
 * values. Several tests run raw answers through the service's readers first, so they cover both
 * steps together. The settings tests start from one row helper and feed the result of one change
 * into the next or into validation, as an editing screen would.
 */
import { expect, test } from 'vitest';
import {
  type CodeSetSettingRow,
  coverageOf,
  importReportOf,
  unwrapCodeSetAnswer,
} from '../services/codeSetsService';
import {
  codeListTemplate,
  codeSetCapabilities,
  codeSetKeyOf,
  describeCoverage,
  facilityIdsIn,
  formatCodeRanges,
  NEW_CODE_SET,
  newCodeSetProblem,
  parseCodeListCsv,
  parseSearchWordsCsv,
  searchWordsTemplate,
  setCodeSetUsed,
  setDefaultCodeSet,
  setReportingCodeSet,
  summariseImportReport,
  toFacilitySetRows,
  validateCodeSetSettings,
} from './codeSetRules';

// The second case holds separators and spaces but no filled cell, which counts as empty. The third
// and fourth show that a missing required column is reported before missing rows are.
test.each([
  ['', 'The file is empty.'],
  ['\n , \n', 'The file is empty.'],
  ['code\nA01', "The file has no display column. Use the template's column names."],
  ['section\nx', "The file has no code or display column. Use the template's column names."],
  ['code,display\n', 'The file has no rows under the column names.'],
])('a sheet that reads %j is refused', (text, error) => {
  expect(parseCodeListCsv(text)).toEqual({ rows: [], error });
});

test('people name their columns in many ways, and write yes in as many', () => {
  // One sheet covers many cases: a byte order mark before the first heading, a quoted comma, CRLF
  // line ends and an unknown column. Description and Name both lead to display: in the first row
  // Name is empty and leaves "Typhoid, any" alone, in the second it comes later and wins. The
  // order 12.5 isn't whole, so it is left out, and the row with only a colour becomes an empty
  // object.
  const sheet = [
    '\ufeffICD_10,Description,Sort Order,SECONDARY-ONLY,Colour,Name',
    'A01,"Typhoid, any",12,Y,red,',
    'A02,Salmonella,12.5,no,,Salmonellosis',
    ',,,,blue,',
  ].join('\r\n');
  expect(parseCodeListCsv(sheet).rows).toEqual([
    { code: 'A01', display: 'Typhoid, any', sortOrder: 12, isSecondaryOnly: true },
    { code: 'A02', display: 'Salmonellosis', isSecondaryOnly: false },
    {},
  ]);
  expect(parseSearchWordsCsv('Word\nSugar').rows).toEqual([{ term: 'Sugar' }]);
  expect(searchWordsTemplate()).toBe('term,code,secondaryCode,reviewStatus,sourceRef,notes\n');
  // The template ends with a line break, so a row can be joined straight on. That row has two
  // cells for twelve headings; the rest count as empty.
  expect(parseCodeListCsv(`${codeListTemplate()}A01,Typhoid`).error).toBeNull();
});

test.each([
  [
    { dryRun: true, rows: 40, validRows: 38, warnings: [{}, {}] },
    'codes',
    'a.csv: 38 of 40 rows are ready to import, with 2 warning(s) to look at.',
    true,
  ],
  [{ dryRun: true, rows: 3, validRows: 0 }, 'codes', 'a.csv: 0 of 3 rows are ready to import.', false],
  [
    { dryRun: true, rows: 3, validRows: 2, errors: [{ row: 4, code: 'A01', message: 'Twice' }] },
    'codes',
    'a.csv: 1 row(s) must be fixed before anything can be imported.',
    false,
  ],
  [
    { dryRun: true, rows: 9, validRows: 9, linked: 7 },
    'index',
    'a.csv: 9 of 9 rows are ready to import (7 linked to a code).',
    true,
  ],
  [{ inserted: 3 }, 'codes', 'Imported a.csv: 3 added, 0 updated.', false],
  [{ imported: 9, replaced: 4 }, 'index', 'Imported a.csv: 9 search words (replacing 4).', false],
] as const)('an import that reports %j', (report, kind, summary, canImport) => {
  // Only the summary and canImport are compared. The reports are partial on purpose:
  // importReportOf has to fill in what the rules read, such as the missing lists and the 0
  // updated.
  expect(summariseImportReport(importReportOf(report), 'a.csv', kind)).toMatchObject({ summary, canImport });
});

/**
 * A list that is used, shown and in a valid place, but is neither default nor reporting list; each
 * test names just what differs.
 */
const row = (codeSetKey: string, more: Partial<CodeSetSettingRow> = {}): CodeSetSettingRow => ({
  codeSetKey,
  codeSetId: '',
  name: '',
  isEnabled: true,
  showInPicker: true,
  searchPriority: 10,
  isPrimary: false,
  isReportingSet: false,
  reportingMandatory: false,
  locked: false,
  ...more,
});

test('the default is always used and shown; without one nothing is saved', () => {
  // B starts switched off and hidden, so the expectations below prove that becoming the default
  // turns both on.
  const rows = [row('A', { isPrimary: true }), row('B', { isEnabled: false, showInPicker: false })];
  const moved = setDefaultCodeSet(rows, 'B');
  expect(moved[1]).toMatchObject({ isPrimary: true, isEnabled: true, showInPicker: true });
  expect(validateCodeSetSettings(moved)).toEqual([]);
  // Switching the default off takes the role away and gives it to no other list. A is still used
  // and shown, so the missing default is the one problem.
  expect(validateCodeSetSettings(setCodeSetUsed(moved, 'B', false))).toEqual([
    'Choose one default code set.',
  ]);
  expect(validateCodeSetSettings([row('A', { isPrimary: true, searchPriority: 1001 })])).toEqual([
    'A: order must be a whole number from 0 to 1000.',
  ]);
  // An emptied order field is sent as 0.
  expect(toFacilitySetRows([row('A', { searchPriority: '' })])[0]?.searchPriority).toBe(0);
});

test('what the country requires stays the reporting list; what stops being it is mandatory no more', () => {
  const locked = [row('A', { locked: true, isReportingSet: true }), row('B')];
  // A is locked as the reporting list, so neither naming B nor naming nothing moves the role, and
  // A can't be switched off either.
  expect(setReportingCodeSet(locked, 'B')).toEqual(locked);
  expect(setReportingCodeSet(locked)).toEqual(locked);
  expect(setCodeSetUsed(locked, 'A', false)).toEqual(locked);
  // Here the list is mandatory but not locked, so the role may move. A loses the mandatory mark
  // with it, and B is switched on.
  const country = [
    row('A', { reportingMandatory: true, isReportingSet: true }),
    row('B', { isEnabled: false }),
  ];
  expect(setReportingCodeSet(country, 'B')).toMatchObject([
    { isReportingSet: false, reportingMandatory: false },
    { isReportingSet: true, isEnabled: true },
  ]);
});

test('the hub takes codes at any time, and what the system keeps is left alone', () => {
  const set = { status: 'active', codeSystem: 'ICD10', isHub: false, isSystemManaged: false };
  expect(codeSetCapabilities(set, true)).toMatchObject({
    canImportCodes: false,
    canRetire: true,
    canRebuild: true,
  });
  expect(codeSetCapabilities({ ...set, isHub: true }, true)).toMatchObject({
    canImportCodes: true,
    canRetire: false,
    showsCoverage: false,
  });
  // With an active list that the system manages even the coverage flag is false, so no value in
  // the whole result may be true.
  expect(Object.values(codeSetCapabilities({ ...set, isSystemManaged: true }, true))).not.toContain(true);
  // Without the right to edit, coverage can still be looked at.
  expect(codeSetCapabilities(set, false)).toMatchObject({ canRetire: false, showsCoverage: true });
});

test('answers come with one wrapper or two', () => {
  expect(unwrapCodeSetAnswer({ success: true, data: { data: [1] } })).toEqual([1]);
  // The inner object has items beside its data, so it is expected back whole and not unwrapped a
  // second time.
  expect(unwrapCodeSetAnswer({ data: { items: [1], data: 2 } })).toEqual({ items: [1], data: 2 });
  expect(unwrapCodeSetAnswer([1])).toEqual([1]);
});

test('what is typed and what is read of a list', () => {
  // The outer spaces go first; the inner space and the hyphen each become an underscore.
  expect(codeSetKeyOf(' icd 10-am ')).toBe('ICD_10_AM');
  expect(
    formatCodeRanges([
      ['A15', 'A19'],
      ['B90', 'B90'],
    ]),
  ).toBe('A15–A19, B90');
  expect(facilityIdsIn('a, b\nc,,d')).toEqual(['a', 'b', 'c', 'd']);
  // The blank form starts as a national list without a country, which is why that is the first
  // complaint.
  const form = { ...NEW_CODE_SET, name: 'Tally', key: 'T', version: '1' };
  expect(newCodeSetProblem(form)).toBe('A national code set needs a country.');
  expect(newCodeSetProblem({ ...form, version: ' ' })).toBe('Name, key and version are required.');
  const answer = {
    from: 'Velto list',
    to: 'Tally',
    percentMapped: 97,
    mapped: 1426,
    total: 1470,
    approved: 1294,
  };
  // Pending and unmapped arrive as lists and are told by their lengths. The figures fit together:
  // 1,294 + 132 = 1,426 mapped, and 44 more make 1,470.
  expect(describeCoverage(coverageOf({ ...answer, pending: Array(132), unmapped: Array(44) }))).toBe(
    '97% (1,426 of 1,470) of Velto list reaches Tally; 1,294 fully approved, 132 waiting on review, 44 with no code yet.',
  );
});
