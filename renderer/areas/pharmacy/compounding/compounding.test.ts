import { expect, test } from 'vitest';
import {
  askedOf,
  batchOf,
  checkBatch,
  checkFormula,
  formulaBodyOf,
  formulaFormOf,
  formulaOf,
  isOwnBatch,
} from './compoundingRules';

test('an ingredient that is half filled in is named, not left out', () => {
  const form = { ...formulaFormOf(), name: 'Suspension' };
  const omeprazole = { medicineId: 'o', medicineName: 'Omeprazole', quantity: 10, unit: 'capsules' };
  const water = { medicineId: '', medicineName: ' Water ', quantity: '', unit: 'mL' };
  expect(checkFormula(form).ingredients).toMatch(/At least one/);
  expect(checkFormula({ ...form, ingredients: [omeprazole, water] }).ingredients).toMatch(/^Water: both/);
  const whole = {
    ...form,
    ingredients: [omeprazole, { ...water, quantity: 50 }, formulaFormOf().ingredients[0]!],
  };
  expect(checkFormula(whole)).toEqual({});
  expect(formulaBodyOf(whole)).toEqual({
    ...{ name: 'Suspension', instructions: '', yieldUnit: '' },
    ingredients: [omeprazole, { ...water, medicineName: 'Water', quantity: 50 }],
  });
  // A shelf life that was emptied must not stay on the server.
  expect(formulaBodyOf(whole, { ...whole, shelfLifeDays: 14 })).toMatchObject({ shelfLifeDays: null });
});

test('a batch needs the lot of everything in it, and nothing that has expired', () => {
  const lot = {
    medicineId: '',
    medicineName: 'Omeprazole',
    lotNumber: 'L1',
    expiryDate: '2026-06-10',
    quantityUsed: 2,
  };
  const form = { formulaId: 'f', ingredients: [lot], actualYield: '', wastage: '', notes: '' };
  expect(checkBatch(form, '2026-06-10')).toEqual({});
  expect(checkBatch(form, '2026-06-11').ingredients).toMatch(/expired/);
  expect(checkBatch({ ...form, ingredients: [lot, { ...lot, lotNumber: ' ' }] }).ingredients).toMatch(
    /lot number/,
  );
});

test('whoever prepared a batch is known by the identifier, as a record or alone', () => {
  const own = [
    { preparedBy: 'me' },
    { preparedBy: { id: 'me', name: 'Joe' } },
    { preparedBy: { name: 'me' } },
    {},
  ];
  expect(own.map(row => isOwnBatch(batchOf(row), 'me'))).toEqual([true, true, false, false]);
});

test('whoever checks a batch sees what the formula asks, by the medicine and not by its name', () => {
  const ingredients = [
    { medicineId: 'a', medicineName: 'Enalapril 10 mg', quantity: 15, unit: 'tablets' },
    { medicineName: 'Water', quantity: 150, unit: 'mL' },
  ];
  const formula = formulaOf({ name: 'Suspension', ingredients });
  const used = [
    { medicineId: 'a', medicineName: 'Enalapril' },
    { medicineName: 'Water' },
    { medicineId: 'b', medicineName: 'Enalapril 10 mg' },
  ];
  const batch = batchOf({ ingredients: used });
  expect(batch.ingredients.map(each => askedOf(formula, each))).toEqual(['15 tablets', '150 mL', '']);
});
