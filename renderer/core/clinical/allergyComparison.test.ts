import { expect, test } from 'vitest';
import { COMMON_ALLERGENS } from '#areas/patients/shared/allergenRules';
import { allergyFindings, allergyInWords, holdSameSubstance } from './allergyComparison';

test.each<[allergen: string, medicine: string, answer: string, more?: object]>([
  ['penicillin', 'penicillamine', 'none'],
  ['Penicilin allergy', 'Amoxicillin (500 mg)', 'stop'],
  ['Amoxycillin', 'benzylpenicillin', 'stop'],
  ['Augmentin', 'flucloxacillin', 'stop'],
  ['Penicillin', 'Zuvamox 250', 'stop', { drugClass: 'penicillins' }],
  ['Penicillin', 'Zuvamox 250', 'stop', { brand: 'Augmentin' }],
  ['Penicillins', 'ceftriaxone', 'ask'],
  ['Penicillins', 'ceftriaxone', 'none', { reaction: 'Rash' }],
  ['Penicillins', 'cefalexin', 'ask', { reaction: 'Rash' }],
  ['Penicillins', 'ceftriaxone', 'ask', { reaction: 'Unknown' }],
  ['Penicillin: rash', 'ceftriaxone', 'none'],
  ['Penicillin: as a child', 'ceftriaxone', 'ask'],
  ['Penicillins', 'ceftriaxone', 'ask', { reaction: 'Rash, wheezing' }],
  ['Penicillins', 'ceftriaxone', 'ask', { reaction: 'Low blood pressure' }],
  ['Drug: penicillin', 'amoxicillin', 'stop'],
  ['Penicillin: rash, sulfa: hives', 'co-trimoxazole', 'stop'],
  ['Benzathine', 'amoxicillin', 'stop'],
  ['Beta-lactam antibiotics', 'ceftriaxone', 'stop', { reaction: 'Rash' }],
  ['Pen allergy', 'amoxicillin', 'stop'],
  ['Penicillin', 'insulin glargine pen', 'none'],
  ['Indocid', 'ibuprofen', 'stop'],
  ['Sulfa drugs', 'magnesium sulfate', 'none'],
  ['Sulphur drugs', 'co-trimoxazole', 'stop'],
  ['Suxamethonium', 'Scoline', 'stop'],
  ['Sulfa drugs', 'co-trimoxazole (480 mg)', 'stop'],
  ['Sulfamethoxazole', 'Bactrim', 'stop'],
  ['sulphonamides', 'furosemide', 'none'],
  ['Iron', 'spironolactone', 'none'],
  ['Iron', 'ferrous sulfate-folic acid', 'stop'],
  ['aspirin', 'ibuprofen', 'stop'],
  ['Panadol', 'co-codamol', 'stop'],
  ['codeine', 'morphine', 'ask', { isIntolerance: true, reaction: 'nausea' }],
  ['codeine', 'codeine', 'stop', { isIntolerance: true }],
  ['codeine', 'tramadol', 'ask'],
  ['steroids', 'prednisolone', 'ask'],
  ['succinylcholine', 'suxamethonium', 'stop'],
  ['suxamethonium', 'Succinyl choline', 'stop'],
  ['Nuts', 'propofol', 'ask'],
  ['Nuts', 'paracetamol', 'none'],
  ['thiopentone', 'Pentothal 250 mg', 'stop'],
  ['Vancomycin', 'vanc', 'stop'],
  ['Penicillin', 'ampi', 'stop'],
  ['Penicillin', 'co-amox 1.2 g', 'stop'],
  ['Penicillin', 'sevoflurane', 'none'],
  ['Egg, sulfa', 'co-trimoxazole', 'stop'],
  ['Penicillin (rash, swollen lips)', 'paracetamol', 'none'],
  ['Penicillin (swelling of face and tongue)', 'paracetamol', 'none'],
  ['Penicillin, as a child', 'paracetamol', 'none'],
  ['Penicillin, painkillers', 'paracetamol', 'notCompared'],
  ['Plasters', 'paracetamol', 'none'],
  ['Plasters', 'fentanyl plaster', 'stop'],
  ['Penicillin', 'Zorbamil plaster', 'notCompared'],
  ['Lidocaine', 'ceftriaxone', 'ask', { route: 'intramuscular' }],
  ['Lidocaine', 'ceftriaxone', 'none', { route: 'intravenous' }],
  ['Bee stings', 'Zorbamil', 'none'],
  ['Milk', 'paracetamol', 'none'],
  ['Milk of magnesia', 'aluminium-magnesium hydroxide', 'stop'],
  ['white heart pills', 'digoxin', 'notCompared'],
  ['Penicillin', 'Zorbamil', 'notCompared'],
  ['Zorbamil', 'zorbamil 5 mg', 'stop'],
  ['Zorbamil (rash, fever)', 'zorbamil 5 mg', 'stop'],
  ['Penicillin: angio-oedema, blisters', 'paracetamol', 'none'],
  ['Hep-B vaccine', 'Pentavalent vaccine', 'stop'],
  ['Hepatitis B vaccine (rash)', 'DTP-HepB-Hib 2 vaccine', 'stop'],
  ['Hepatitis B vaccine', 'DTP vaccine', 'notCompared'],
])('allergic to %s, given %s: %s', (substance, drug, answer, more = {}) => {
  const [found] = allergyFindings({ drug, ...more }, [{ substance, ...more }]);
  expect(found?.answer ?? 'none').toBe(answer);
});

test('a reaction that was written beside the name is told as one', () => {
  const [found] = allergyFindings({ drug: 'ampicillin' }, [{ substance: 'penicillin: rash, itching' }]);
  expect(allergyInWords(found!).message).toMatch(/^Penicillin allergy: rash, itching\./);
});

test.each([
  ['co-codamol', 'Paracetamol (500 mg)', true],
  ['Panadol', 'co-codamol 8/500', true],
  ['codeine', 'co-codamol', true],
  ['amoxicillin', 'amoxicillin-clavulanate', true],
  ['rifampicin-isoniazid', 'Isoniazid 300 mg', true],
  ['dolutegravir', 'tenofovir-lamivudine-dolutegravir', true],
  ['zidovudine-lamivudine', 'abacavir-lamivudine', true],
  ['magnesium sulfate', 'ferrous sulfate', false],
  ['morphine', 'codeine', false],
  ['Zorbamil 5 mg', 'zorbamil', true],
  ['Tylenol with codeine', 'Panadol', true],
  ['Isophane insulin', 'insulin NPH', true],
  ['Isophane insulin', 'soluble insulin', false],
  ['Cotrimoxazole 480 mg', 'Bactrim', true],
  ['Salbutamol INH', 'isoniazid', false],
  ['syrup or tablets', 'ORS', false],
])('%s and %s hold the same: %s', (one, other, same) => expect(holdSameSubstance(one, other)).toBe(same));

test('every allergen that the forms offer is understood', () => {
  const unknown = COMMON_ALLERGENS.filter(
    ({ name }) => allergyFindings({ drug: 'digoxin' }, [{ substance: name }])[0]?.answer === 'notCompared',
  );
  expect(unknown.map(({ name }) => name)).toEqual([]);
});
