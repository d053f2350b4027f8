/*
 * Pins down the printing rules for autopsy values: units, labels, dates, blanks and the sorting of
 * a section into its parts.
 */
import { expect, test } from 'vitest';
import { columnsOf, isBlank, reportDay, reportLabel, reportValue, sectionParts } from './reportRules';

// The same key gets a different unit in each section, and birthWeight gets none, since the
// external examination knows just two exact names.
test.each([
  ['externalExamination', 'height', 172, '172 cm'],
  ['externalExamination', 'weight', 70, '70 kg'],
  ['externalExamination', 'birthWeight', 3, '3'],
  ['internalExamination', 'weight', 350, '350 g'],
  ['internalExamination', 'leftWeight', 600, '600 g'],
  ['ancillaryStudies', 'requested', false, 'No'],
  ['examinerInfo', 'examinationDate', '2026-01-05', '05 January 2026'],
])('%s.%s %s is printed as %s', (section, key, value, text) => {
  expect(reportValue(section, key, value)).toBe(text);
});

test('the words of a field follow from its name, and what says nothing is not printed', () => {
  expect(['leftWeight', 'cranialCavity', 'rigidity'].map(reportLabel)).toEqual([
    ...['Left weight', 'Cranial cavity', 'Rigor mortis'],
  ]);
  expect([isBlank({ a: '', b: [null, ''] }), isBlank({ requested: false }), isBlank(0)]).toEqual([
    ...[true, false, false],
  ]);
  expect(reportDay('soon')).toBe('soon');
  // The empty wound has to vanish as a row, and the notes column too, because '' and ' ' both
  // count as blank.
  const wounds = [{ type: 'Cut', notes: '' }, {}, { type: 'Burn', notes: ' ' }];
  const parts = sectionParts(
    { head: 'Intact', neck: '', wounds, assistants: ['', 'Ana'], eyes: { cornea: 'Clear' }, images: [{}] },
    ['summary'],
  );
  // neck is blank and images are printed elsewhere, so neither shows up in any part.
  expect(parts).toEqual({
    plain: [['head', 'Intact']],
    lists: [['assistants', ['Ana']]],
    tables: [['wounds', [wounds[0], wounds[2]]]],
    groups: [['eyes', { cornea: 'Clear' }]],
  });
  expect(columnsOf(parts.tables[0]![1])).toEqual(['type']);
});
