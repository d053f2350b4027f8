import { expect, test } from 'vitest';
import { recalledStockKeys } from '../services/recalledStock';
import { stockResultOf } from '../ward-supply/stockResults';
import {
  askedOf,
  batchOf,
  checkBatch,
  checkFormula,
  formulaBodyOf,
  formulaFormOf,
  formulaOf,
  isFormulaOf,
  isOwnBatch,
  lotsOf,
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
    name: 'Suspension',
    instructions: '',
    yieldUnit: '',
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

test('a preparation takes usable lots alone; what is not kept in stock has none to choose from', () => {
  const lot = (batchNumber: string, expiryDate: string, quantity = 5) =>
    stockResultOf({ medicineId: 'o', drugCode: 'O1', batchNumber, expiryDate, quantity });
  const items = [
    lot('OK', '2026-06-10'),
    lot('BAD', '2027-01-01'),
    lot('OLD', '2026-06-09'),
    lot('X', '2027-01-01', 0),
  ];
  const recalls = recalledStockKeys([{ drugCode: 'O1', batchNumbers: ['bad'] }]);
  expect(lotsOf(items, recalls, '2026-06-10')).toEqual({
    o: [{ lotNumber: 'OK', expiryDate: '2026-06-10' }],
  });
});

test('a formula that was changed since says nothing of a batch', () => {
  const batch = batchOf({ createdAt: '2026-06-10T10:00:00Z' });
  const changed = (updatedAt?: string) => isFormulaOf(formulaOf({ updatedAt }), batch);
  expect([changed('2026-06-10T09:00:00Z'), changed('2026-06-10T11:00:00Z'), changed()]).toEqual([
    true,
    false,
    false,
  ]);
});
