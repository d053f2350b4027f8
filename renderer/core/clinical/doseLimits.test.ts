import { expect, test } from 'vitest';
import {
  canBeTaken,
  checkDose,
  type DosedMedicine,
  type DosedPatient,
  doseUnitsOf,
  timesADay,
} from './doseLimits';

const ADULT: DosedPatient = { ageDays: 15_000, weightKg: 70 };
const plain = (text: string) => text.replaceAll('\u00A0', ' ');

test.each<[string, DosedMedicine, number, string, DosedPatient, string]>([
  [
    'a unit in capitals',
    { drug: 'insulin soluble', route: 'subcutaneous' },
    80,
    'Units',
    ADULT,
    'usually 25 units at most',
  ],
  [
    'potassium in milliequivalents',
    { drug: 'potassium chloride', route: 'oral' },
    80,
    'mEq',
    ADULT,
    'usually 40 mmol at most',
  ],
  [
    'bicarbonate, counted in mmol',
    { drug: 'sodium bicarbonate (8.4%)', form: 'injection', route: 'intravenous' },
    100,
    'mmol',
    ADULT,
    'usually 50 mmol at most',
  ],
  ['a volume of what is a weight', { drug: 'enoxaparin (40 mg)' }, 50, 'mL', ADULT, 'its limit is in mg'],
  ['a unit that is a thousandfold', { drug: 'digoxin (250 mcg/mL)' }, 250, 'mg', ADULT, 'not in mg'],
  ['a weight of insulin', { drug: 'insulin soluble (100 units/mL)' }, 10, 'mg', ADULT, 'units, not in mg'],
  ['a volume of insulin', { drug: 'insulin soluble (100 units/mL)' }, 1, 'mL', ADULT, 'not in mL'],
  ['a dose at once of what only runs', { drug: 'noradrenaline' }, 4, 'mg', ADULT, 'infusion only'],
  ['a usual dose', { drug: 'paracetamol (500 mg)', frequency: 'four_times_daily' }, 1, 'g', ADULT, ''],
  [
    'a usual dose too often',
    { drug: 'paracetamol (500 mg)', frequency: 'every_4_hours' },
    2,
    'tablets',
    ADULT,
    '2 tablets 6 times a day makes 12 tablets: usually 4000 mg at most a day.',
  ],
  [
    'the adult dose for a light girl of 14',
    { drug: 'paracetamol' },
    1000,
    'mg',
    { ageDays: 5200, weightKg: 30 },
    'usually 15 mg per kg × 30 kg = 450 mg at most at once.',
  ],
  [
    'a tablet for a newborn',
    { drug: 'paracetamol', route: 'oral' },
    500,
    'mg',
    { ageDays: 1, weightKg: 3.2 },
    '10 mg per kg × 3.2 kg = 32 mg',
  ],
  [
    'a newborn whose limit is no whole number',
    { drug: 'paracetamol', route: 'oral' },
    40,
    'mg',
    { ageDays: 1, weightKg: 3.25 },
    '10 mg per kg × 3.25 kg = 32.5 mg',
  ],
  ['a tenth more than reckoned', { drug: 'paracetamol' }, 180, 'mg', { ageDays: 700, weightKg: 11 }, ''],
  ['a handful of tablets', { drug: 'colchicine (500 mcg)' }, 30, 'tablets', ADULT, 'at most at once'],
  [
    'the tablets of an adult against malaria',
    { drug: 'artemether-lumefantrine (80/480 mg)' },
    1,
    'tablets',
    { ageDays: 700, weightKg: 12 },
    'usually 20 mg at most at once of artemether.',
  ],
  [
    'a baby’s syrup against HIV',
    { drug: 'LPV/r (80/20 mg/mL)', form: 'oral solution', frequency: 'twice_daily' },
    3,
    'mL',
    { ageDays: 100, weightKg: 5 },
    'usually 1 mL at most at once',
  ],
  [
    'the same as tablets, which no baby can swallow',
    { drug: 'lopinavir-ritonavir (100/25 mg)', form: 'tablet', frequency: 'twice_daily' },
    1,
    'tablets',
    { ageDays: 100, weightKg: 5 },
    'Not given under 10 kg.',
  ],
  [
    'insulin by its American name',
    { drug: 'Insulin NPH', route: 'subcutaneous' },
    80,
    'units',
    ADULT,
    '35 units',
  ],
  ['a brand that says which kind it is', { drug: 'AmBisome', route: 'intravenous' }, 350, 'mg', ADULT, ''],
  ['a weekly dose each day', { drug: 'methotrexate', frequency: 'once_daily' }, 10, 'mg', ADULT, 'a week'],
  [
    'the first dose of phenytoin again and again',
    { drug: 'phenytoin', route: 'intravenous', frequency: 'three_times_daily' },
    1000,
    'mg',
    ADULT,
    'usually 400 mg at most a day',
  ],
  [
    'the first dose of phenytoin',
    { drug: 'phenytoin', route: 'intravenous', frequency: 'stat' },
    1000,
    'mg',
    ADULT,
    '',
  ],
  ['a weekly dose once a week', { drug: 'methotrexate', frequency: 'custom' }, 10, 'mg', ADULT, ''],
  ['somebody too young', { drug: 'ibuprofen' }, 40, 'mg', { ageDays: 60, weightKg: 5 }, 'under 3 months'],
  [
    'what harms growing teeth',
    { drug: 'doxycycline', route: 'oral' },
    60,
    'mg',
    { ageDays: 1800, weightKg: 18 },
    'under 8 years',
  ],
  [
    'the same family in the eyes of a newborn',
    { drug: 'tetracycline (1%)', form: 'eye ointment' },
    1,
    'applications',
    { ageDays: 0, weightKg: 3 },
    '',
  ],
  [
    'eye drops of a medicine that others swallow',
    { drug: 'ciprofloxacin (0.3%)', form: 'eye drops' },
    1,
    'drops',
    { ageDays: 1800, weightKg: 18 },
    '',
  ],
  ['a child and a medicine without a row', { drug: 'naproxen' }, 250, 'mg', { ageDays: 3000 }, 'No checked'],
  [
    'a child nobody has weighed',
    { drug: 'gentamicin', route: 'intravenous' },
    20,
    'mg',
    { ageDays: 9 },
    'Weigh',
  ],
  [
    'a grown-up nobody has weighed, where only the weight tells',
    { drug: 'gentamicin', route: 'intravenous' },
    800,
    'mg',
    { ageDays: 15_000 },
    'not checked',
  ],
  [
    'a small child whose age nobody knows',
    { drug: 'ibuprofen', route: 'oral' },
    400,
    'mg',
    { weightKg: 12 },
    'usually 10 mg per kg × 12 kg = 120 mg at most at once',
  ],
  [
    'a baby whose age nobody knows',
    { drug: 'codeine' },
    1,
    'mg',
    { weightKg: 4 },
    'and the age is not known',
  ],
  [
    'far more than a grown-up gets, for a child without a row',
    { drug: 'warfarin' },
    50,
    'mg',
    { ageDays: 700, weightKg: 11 },
    'usually 10 mg at most',
  ],
  ['somebody heavy whose age nobody knows', { drug: 'ibuprofen' }, 400, 'mg', { weightKg: 70 }, ''],
  ['the same where it does not matter', { drug: 'paracetamol' }, 1000, 'mg', { ageDays: 15_000 }, ''],
  [
    'a volume of a solution in per cent',
    { drug: 'lidocaine (2%)', form: 'injection' },
    20,
    'mL',
    ADULT,
    'usually 200 mg at most at once',
  ],
  ['tablets out of an ampoule', { drug: 'digoxin', form: 'injection' }, 2, 'tablets', ADULT, 'no dose is'],
  [
    'a rhythm in words',
    { drug: 'paracetamol', frequency: 'every 2 hours' },
    1,
    'g',
    ADULT,
    'a day makes 12 g: usually 4000 mg',
  ],
  ['a handful that no limit knows', { drug: 'kava (50 mg)' }, 20, 'tablets', ADULT, 'more than 10'],
  [
    'potassium, counted in mmol',
    { drug: 'potassium chloride (600 mg)', form: 'tablet', route: 'oral' },
    8,
    'tablets',
    ADULT,
    'usually 40 mmol at most',
  ],
  [
    'potassium into a vein',
    { drug: 'potassium chloride (1.5 g/10 mL)', form: 'injection', route: 'intravenous' },
    30,
    'mL',
    ADULT,
    'usually 40 mmol at most at once',
  ],
  [
    'a combined tablet by its parts',
    { drug: 'co-codamol (8/500 mg)', frequency: 'every_4_hours' },
    2,
    'tablets',
    ADULT,
    'Paracetamol: 1000 mg 6 times a day makes 6000 mg: usually 4000 mg at most a day.',
  ],
  [
    'five tablets of four medicines for somebody heavy',
    { drug: 'rifampicin-isoniazid-pyrazinamide-ethambutol (150/75/400/275 mg)', frequency: 'once_daily' },
    5,
    'tablets',
    { ageDays: 15_000, weightKg: 75 },
    '',
  ],
  ['what an order is for', { drug: 'misoprostol' }, 800, 'mcg', ADULT, 'usually 25 micrograms'],
  [
    'what an order is for, once it says so',
    { drug: 'misoprostol', instructions: 'Bleeding after birth' },
    800,
    'mcg',
    ADULT,
    '',
  ],
])('%s', (_, medicine, dose, unit, patient, text) => {
  const { refused, beyond, unchecked } = checkDose(medicine, dose, unit, patient);
  const said = plain([refused, ...beyond, unchecked].join(' ').trim());
  if (text) expect(said).toContain(text);
  else expect(said).toBe('');
});

test.each<[DosedMedicine, string]>([
  [{ drug: 'insulin soluble', strength: '100 units/mL' }, 'units'],
  [{ drug: 'digoxin', strength: '250 mcg/mL' }, 'micrograms'],
  [{ drug: 'salbutamol', strength: '100 mcg', form: 'inhaler' }, 'puffs'],
  [{ drug: 'salbutamol', strength: '2.5 mg', form: 'nebuliser solution' }, 'mg'],
  [{ drug: 'gentamicin', strength: '0.3%', form: 'eye drops' }, 'drops'],
  [{ drug: 'glucose', strength: '50%', form: 'injection' }, 'mL'],
  [{ drug: 'levothyroxine (50 mcg)' }, 'micrograms'],
])('%j is written in %s', (medicine, unit) => {
  expect(doseUnitsOf(medicine)[0]).toBe(unit);
});

test.each([
  ['capsule', '250 mg', 97, false],
  ['capsule', '250 mg', 500, true],
  ['capsule', '250 mg', 240, true],
  ['tablet', '500 mg', 290, false],
  ['tablet', '25 mg', 6.25, true],
  ['tablet', '80/480 mg', 80, true],
  ['suspension', '125 mg/5 mL', 97, true],
  ['injection', '250 mg', 97, true],
])('a %s of %s gives %s mg: %s', (form, strength, dose, can) => {
  expect(canBeTaken({ drug: 'amoxicillin', strength, form }, dose, 'mg')).toBe(can);
});

test('a newborn whom nobody has weighed is not shown the limit of the heaviest', () => {
  const { limit, unchecked } = checkDose({ drug: 'amoxicillin (250 mg)' }, 97, 'mg', { ageDays: 25 });
  expect([limit, unchecked]).toEqual(['', expect.stringContaining('Weigh the patient')]);
});

test('what is ordered already counts towards the limit of a day', () => {
  const paracetamol = { drug: 'paracetamol (500 mg)', frequency: 'four_times_daily' };
  const others = [
    { ...paracetamol, dose: 2, unit: 'tablets' },
    { drug: 'ibuprofen', frequency: 'three_times_daily', dose: 400, unit: 'mg' },
  ];
  const [said = ''] = checkDose(paracetamol, 500, 'mg', ADULT, others).beyond;
  expect(plain(said)).toBe('With what is ordered already 6000 mg a day: usually 4000 mg at most a day.');
  expect(checkDose(paracetamol, 500, 'mg', ADULT, []).beyond).toEqual([]);
  const combined = { drug: 'co-codamol (8/500 mg)', frequency: 'four_times_daily', dose: 2, unit: 'tablets' };
  expect(checkDose(paracetamol, 500, 'mg', ADULT, [combined]).beyond).toHaveLength(1);
});

test.each([
  ['once a week, on Monday', undefined],
  ['every other day', undefined],
  ['twice daily for 2 weeks', 2],
  ['2 tablets a day', 1],
  ['in the morning and at night', 2],
  ['6-hourly', 4],
  ['TDS with food', 3],
  ['every 72 hours', 1 / 3],
  ['three_times_daily', 3],
  ['every 4-6 hours', 6],
  ['4 to 6 hourly', 6],
  ['every_3_hours', 8],
  ['6/24', 4],
  ['b.d.', 2],
  ['nocte', 1],
  ['before meals', 3],
])('"%s" is %s times a day', (frequency, times) => {
  expect(timesADay(frequency)).toBe(times);
});
