/*
 * Pins the helpers behind the prescribing assistance: how detected diagnoses are sorted and
 * grouped, how suggestions are merged, worded and turned into a draft, how stock answers are
 * worded, and how diagnosis codes are listed. The tests feed in plain objects and compare words or
 * fields, so many changes of wording on screen have to be made here as well.
 */
import { expect, test } from 'vitest';
import { diagnosisCodeFields, groupDiagnosisCodes } from '#areas/patients/shared/diagnosis/diagnosisCoding';
import { classifyDetectedDiagnoses, groupPossibleMatches } from './detectedDiagnoses';
import {
  describeCheckedPatient,
  mergeSuggestions,
  suggestionDoseText,
  suggestionLabel,
  suggestionSourceTag,
  suggestionToDraft,
} from './medicineSuggestions';
import { alternativeToDraft, availabilityQueryFor, stockStatusLine } from './stockStatus';

test('a guess stands under its word until one of them is chosen; what is absent is never offered', () => {
  const found = [
    { name: 'Pneumonia', icdCode: 'J18.9', match: 'full' },
    { name: 'Asthma', icdCode: 'J45.9', match: 'spelling', matchedText: 'Astma' },
    { name: 'Asthma, severe', icdCode: 'J46', match: 'partial', matchedText: 'astma' },
    { name: 'Tuberculosis', match: 'partial', matchedText: 'tb', negated: true },
  ];
  const states = (chosen: { label: string; icdCode?: string }[]) => classifyDetectedDiagnoses(found, chosen);
  // `j18.9` selects the first entry despite its case and the label `x`, so a matching code is
  // enough.
  expect(states([{ label: 'x', icdCode: 'j18.9' }]).map(({ state }) => state)).toEqual([
    'selected',
    'new',
    'new',
    'absent',
  ]);
  // `Astma` and `astma` fall under one word, spelled as first found. The full match and the
  // negated entry stay out.
  expect(groupPossibleMatches(states([]))).toMatchObject([{ word: 'Astma', items: [{}, {}] }]);
  // Choosing `asthma` by name, without a code, settles the word, so the severe form is no longer
  // offered either.
  expect(groupPossibleMatches(states([{ label: 'asthma' }]))).toEqual([]);
});

test('two diagnoses that suggest the same medicine give one suggestion for both', () => {
  const suggestions = [{ medicationName: 'Amoxicillin', dosage: 500 }];
  const merged = mergeSuggestions([
    { diagnosis: 'Pneumonia', suggestions },
    { diagnosis: 'Otitis', suggestions: [{ medicationName: 'amoxicillin ', dosage: 250 }, { dosage: 1 }] },
  ]);
  // Names are compared without regard to case or outer spaces. The first dosage, 500, wins over
  // 250, and the entry without a name is dropped.
  expect(merged).toEqual([
    { medicationName: 'Amoxicillin', dosage: 500, diagnoses: ['Pneumonia', 'Otitis'] },
  ]);
});

test('suggestions say where they come from and what their dose rests on', () => {
  const history = {
    medicationName: 'Paracetamol 500mg',
    dosage: 500,
    unit: 'mg',
    source: 'history',
    timesPrescribed: 38,
  };
  const guideline = {
    medicationName: 'Azithromycin',
    strength: '500 mg',
    dosage: 180,
    unit: 'mg',
    line: '2',
  };
  expect([history, guideline].map(suggestionLabel)).toEqual(['Paracetamol 500mg', 'Azithromycin 500 mg']);
  expect([history, guideline].map(suggestionSourceTag)).toEqual([
    'Prescribed here · 38×',
    'Guideline · 2nd line',
  ]);
  // The dosage is 180 in all four cases; the basis alone decides whether it is shown. For
  // `weight-needed` and `other` the number is withheld.
  const bases = ['per-kg', 'fixed', 'weight-needed', 'other'];
  expect(bases.map(doseBasis => suggestionDoseText({ ...guideline, doseBasis }))).toEqual([
    '180 mg · by weight',
    '180 mg',
    "Dose by weight: record the patient's weight",
    'Dose: doctor decides',
  ]);
  const byWeight = { ...guideline, doseBasis: 'per-kg' };
  // The server reckoned with the last weight that it has.
  expect(
    [{ isOutgrown: true }, { isUnsaved: true }].map(weight => suggestionDoseText(byWeight, weight)),
  ).toEqual(["Dose by weight: record the patient's weight", 'Dose by weight: choose it for the new weight']);
  // `hourly` is not among the frequencies passed in, which are only `stat`, so the field stays
  // blank. The route `nasal` and the duration 4 are not taken over either.
  expect(
    suggestionToDraft({ ...guideline, frequency: 'hourly', route: 'nasal', duration: 4 }, ['stat']),
  ).toEqual({
    drug: 'Azithromycin (500 mg)',
    medicineId: null,
    dose: '180',
    doseUnit: 'mg',
    frequency: '',
    route: '',
    duration: '',
  });
  // A dose without its unit is not taken over: the 180 would be a bare number.
  expect(suggestionToDraft({ ...guideline, unit: '' })).toMatchObject({ dose: '' });
  expect(describeCheckedPatient({ ageYears: 61, allergies: ['penicillin'], currentMedicines: 1 })).toBe(
    'Checked for: 61 y · no weight recorded · allergic to penicillin · 1 current medicine',
  );
  expect(describeCheckedPatient({ allergies: ['Allergy not named: ask'] })).toContain(
    '· an allergy that nobody has named ·',
  );
  // An older record may name one all the same.
  expect(describeCheckedPatient({ allergies: ['penicillin', 'Allergy not named: ask'] })).toContain(
    '· allergic to penicillin · an allergy that nobody has named ·',
  );
  expect(describeCheckedPatient({ allergies: ['Allergy in a restricted form: ask'] })).toContain(
    '· an allergy in a restricted form ·',
  );
  // Age 0 is a known age and must not be treated as missing.
  expect(describeCheckedPatient({ ageYears: 0, weightKg: 3 })).toMatch(/^Checked for: under 1 y · 3 kg/);
  expect(describeCheckedPatient({ ageYears: 61, weightKg: 70, cancerMedicines: ['cisplatin'] })).toMatch(
    /no current medicines · cancer treatment with cisplatin$/,
  );
});

// The pharmacy in these cases gives no quantity, hence the 0 for low stock. A status without
// wording, here `soon`, gives no text.
test.each([
  ['other_strength', 'This strength is not in stock at Main'],
  ['low_stock', 'Low stock · only 0 left at Main'],
  ['unknown', 'No pharmacy is linked to this facility to check stock'],
  ['soon', undefined],
])('stock %s', (status, text) => {
  expect(stockStatusLine({ status, pharmacy: { name: 'Main' } })?.text).toBe(text);
});

test('what the pharmacy is asked for, and what it offers instead', () => {
  expect(availabilityQueryFor({ drug: 'Ibuprofen (200 mg) ', medicineId: null })).toEqual({
    medicationName: 'Ibuprofen',
    strength: '200 mg',
  });
  // The stock id becomes the medicine's id. Of the strength `400 mg` only the unit goes into a
  // dose field; 400 is not expected as the dose.
  expect(alternativeToDraft({ drugName: 'Ibuprofen', strength: '400 mg', stockId: 's1' })).toEqual({
    drug: 'Ibuprofen (400 mg)',
    medicineId: 's1',
    doseUnit: 'mg',
  });
});

test('codes by their list, the chosen one first', () => {
  const groups = groupDiagnosisCodes([
    { codeSetKey: 'a', code: 'B95', role: 'secondary' },
    { codeSetKey: 'a', code: 'J45' },
    { codeSetKey: 'b', code: '493', source: 'selected', needsReview: true },
    { code: 'lost' },
  ]);
  // List `b` comes first because its code is the selected one. In list `a`, J45 goes before the
  // secondary B95 although it came later, and `lost`, which has no list, is left out.
  expect(groups.map(({ text }) => text)).toEqual(['493', 'J45 + B95']);
  expect(diagnosisCodeFields({ icdCode: 'J45', codeSetKey: 'VELTO_CATALOGUE' })).toEqual({});
});
