/*
 * Tests the plain functions behind the dose form: what is refused, what is sent, and how stock and
 * hours read. The form cases start from one WHO dose and change only the fields in question.
 */
import { expect, test } from 'vitest';
import { scheduleDoseOf, stockItemOf } from '../../services/immunizationService';
import { checkDose, type DoseForm, doseForm, hoursText, settingOf, stockOption } from './scheduleRules';

/**
 * Its age of 56 days differs from the default of 42, so an override can be told from the default.
 */
const who = scheduleDoseOf({
  id: 't',
  vaccineName: 'Rotavirus',
  doseNumber: '1st dose',
  source: 'who',
  ageInDays: 56,
  defaultAgeInDays: 42,
  ageRangeMaxDays: 730,
  stockDrugCode: 'HP-1',
  dosesPerUnit: 10,
});
const form = (changes: Partial<DoseForm>): DoseForm => ({ ...doseForm(who), ...changes });

// 731 is a valid age but one day past this dose's 730. Vial hours of 0 pass once no stock drug is
// chosen.
test.each([
  [{}, []],
  [{ ageInDays: '' as const }, ['ageInDays']],
  [{ ageInDays: 3.5 }, ['ageInDays']],
  [{ ageInDays: 6571 }, ['ageInDays']],
  [{ ageInDays: 731 }, ['ageInDays']],
  [{ dosesPerUnit: 51 }, ['dosesPerUnit']],
  [{ openVialHours: 0 }, ['openVialHours']],
  [{ openVialHours: 0, stockDrugCode: '' }, []],
])('%o is wrong at %o', (changes, wrong) => {
  expect(Object.keys(checkDose(form(changes), false, who.ageRangeMaxDays))).toEqual(wrong);
});

test('what equals the default follows it from then on', () => {
  expect(settingOf(form({ ageInDays: 42 }), who)).toMatchObject({
    ageInDaysOverride: null,
    dosesPerUnit: 10,
    openVialHours: null,
    notes: null,
  });
  // `toEqual` also fails on additional defined fields, so this shows that doses per unit and vial
  // hours stay out without a stock drug.
  expect(settingOf(form({ ageInDays: 49, stockDrugCode: '' }), who)).toEqual({
    ageInDaysOverride: 49,
    stockDrugCode: null,
    isMandatory: false,
    notes: null,
  });
});

test('stock and hours in words', () => {
  const item = (usableQuantity: number, unit: string) =>
    stockOption(stockItemOf({ id: '1', drugName: 'BCG', usableQuantity, unit }));
  expect([item(1, 'vial'), item(3, 'vial'), item(5, 'doses'), item(2, '')]).toEqual([
    ...['BCG — 1 vial usable', 'BCG — 3 vials usable', 'BCG — 5 doses usable', 'BCG — 2 units usable'],
  ]);
  expect([24, 72].map(hoursText)).toEqual(['24 hours', '3 days']);
});
