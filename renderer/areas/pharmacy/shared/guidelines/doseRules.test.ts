/*
 * Pins down how a guideline sheet is read and how ages, doses and frequencies are put into words.
 * The parser either returns rows with an empty error or an error with no rows, and
 * TreatmentGuidelinesTab relies on that by looking at the error alone.
 */
import { expect, test } from 'vitest';
import {
  formatAgeRange,
  formatGuidelineDose,
  formatGuidelineFrequency,
  parseTreatmentGuidelineCsv,
  treatmentGuidelineTemplateCsv,
} from './doseRules';

test('headings are known under several names, the rightmost of two counts, and quoted cells stay whole', () => {
  // Also holds a byte order mark, Windows line ends, a blank line, extra spaces and an unknown
  // heading. Of the two Dose cells, 1 and 2, the right one counts. The short second line gets
  // empty texts for the columns it lacks.
  const text =
    '\ufeffDrug,ICD10 Code,mg/kg,Max   Dose,Dose,Dose,Colour\r\n"Amoxicillin, ""oral""",J18, 15 ,1000,1,2,red\r\n\r\nParacetamol,R50';
  expect(parseTreatmentGuidelineCsv(text)).toEqual({
    error: '',
    rows: [
      { genericName: 'Amoxicillin, "oral"', icdCode: 'J18', dosePerKg: '15', maxDose: '1000', dose: '2' },
      { genericName: 'Paracetamol', icdCode: 'R50', dosePerKg: '', maxDose: '', dose: '' },
    ],
  });
});

test.each([
  ['\n \n', 'The file is empty.'],
  ['Drug,Dose\nx,1', "The file has no column for ICD-10 code. Use the template's column names."],
  [
    'Dose\n1',
    "The file has no column for Medicine (generic name) and ICD-10 code. Use the template's column names.",
  ],
  [treatmentGuidelineTemplateCsv(), 'The file has no rows under the column names.'],
])('a sheet that lacks something is refused whole', (text, error) => {
  expect(parseTreatmentGuidelineCsv(text)).toEqual({ rows: [], error });
});

// A minimum age of 0 counts as given, "500.0" loses its zero, and a maximum dose of 9 stays unsaid
// where there is no dose per kg.
test.each([
  [{}, 'Any age', 'Doctor decides'],
  [{ minAgeYears: 0, dose: '500.0', doseUnit: 'mg' }, '0 y and over', '500 mg'],
  [{ maxAgeYears: 5, dose: 2, maxDose: 9 }, 'Under 5 y', '2'],
  [
    { minAgeYears: 2, maxAgeYears: 12, dosePerKg: 15, maxDose: 1000, dose: 500, doseUnit: 'mg' },
    '2 to 12 y',
    '15 mg/kg (max 1000 mg), or 500 mg',
  ],
])('ages and doses in words', (row, age, dose) => {
  expect([formatAgeRange(row), formatGuidelineDose(row)]).toEqual([age, dose]);
});

test('a frequency that nobody knows stays as it came', () => {
  expect(['prn', 'weekly', null].map(formatGuidelineFrequency)).toEqual(['As needed (PRN)', 'weekly', '—']);
});
