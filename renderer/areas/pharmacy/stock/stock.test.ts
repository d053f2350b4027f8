/*
 * Checks the pure rules behind the stock screens: strengths, forms and the bodies built from them,
 * pack units, the state of a batch, days to expiry and the summary. The tests chain the real
 * functions, from server item to row to form to body, so a change in one step can show up in a
 * test of another. Only the last day test depends on the current day; the others use dates far
 * ahead or long past.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { daysLeftText, daysToExpiry, expiryTone } from './expiry';
import { checkPackUnits, packUnitsBody, packUnitsOf } from './packUnits';
import {
  applyBarcodeMatch,
  applyCatalogueLine,
  buildAddStockBody,
  buildStockUpdateBody,
  catalogueLineOf,
  EMPTY_STOCK_ITEM,
  splitStrength,
  stockItemFormOf,
  validateStockItemForm,
  withoutScanned,
} from './stockItemForm';
import { stockRowOf, stockStateOf, stockSummary } from './stockRows';

// The third case matches a unit only once its blanks are gone, "mg/5 ml" becoming "mg/5ml".
// "IU/ml" is not among the units, so that text stays whole, and the unit falls back to "mg".
test.each([
  ['500 mg', '500', 'mg', ''],
  ['500 MG', '500', 'mg', ''],
  ['5 mg/5 ml', '5', 'mg/5ml', ''],
  ['500 mg / 125 mg', '', 'mg', '500 mg / 125 mg'],
  ['100 IU/ml', '', 'mg', '100 IU/ml'],
  ['', '', 'mg', ''],
])(
  'strength "%s" is number and unit, or stays as printed',
  (text, strengthValue, strengthUnit, strengthText) => {
    expect(splitStrength(text)).toEqual({ strengthValue, strengthUnit, strengthText });
  },
);

/**
 * Its strength cannot be split, so the edit form made from it holds the text in strengthText.
 * Stock 40 above level 5 makes it neither low nor out in the summary test.
 */
const row = stockRowOf({
  id: 'b1',
  medicineName: 'Insulin',
  strength: '100 IU/ml',
  quantity: 40,
  batchNumber: 'IN1',
  expiryDate: '2090-05-31T00:00:00.000Z',
  manufacturer: 'Coral',
  remarks: 'Top shelf',
  reorderLevel: 5,
});

test('an edit sends only what was changed, and empties what was emptied', () => {
  const first = stockItemFormOf(row);
  // One field of each kind: emptied, replaced, and filled with a trailing blank that must be
  // trimmed.
  const changed = { ...first, remarks: '', manufacturer: 'Pacific', barcode: '93002 ' };
  expect(buildStockUpdateBody(changed, first)).toEqual({
    manufacturer: 'Pacific',
    barcode: '93002',
    remarks: null,
  });
  const later = { ...first, expiryDate: '2091-01-31', stock: 12 };
  expect(buildStockUpdateBody(later, first)).toEqual({
    quantity: 12,
    expiryDate: '2091-01-31T00:00:00.000Z',
  });
  // strengthText has to be cleared here, since strengthOf prefers it over number and unit.
  const strength = { strengthText: '', strengthValue: '300', strengthUnit: 'IU' };
  expect(buildStockUpdateBody({ ...first, ...strength }, first)).toEqual({ strength: '300IU' });
});

test('an emptied unit is emptied, and one that nobody knew is not sent', () => {
  // dispenseUnit and conversionFactor are blank before and after, so neither may appear in the
  // body.
  const first = packUnitsOf(stockRowOf({ id: 'b1', packSize: 100, purchaseUnit: 'box' }));
  const units = { ...first, packSize: 50, purchaseUnit: ' ' };
  expect(packUnitsBody(units, first)).toEqual({ packSize: 50, purchaseUnit: null });
  const none = packUnitsOf(stockRowOf({ id: 'b1' }));
  expect(checkPackUnits(none, none).packSize).toMatch(/^Nothing to save/);
});

test('a second scan keeps nothing of the medicine that was scanned before', () => {
  const categories = ['Tablets', 'Syrups'];
  const first = applyBarcodeMatch(
    '1',
    { medicineName: 'Aspirin', strength: '100 mg', category: 'tablets' },
    categories,
  );
  // This strength stays one text, so splitStrength also blanks the number 100 of the first scan;
  // otherwise both would be in the form.
  const second = applyBarcodeMatch(' 2 ', { medicineName: 'Zinc', strength: '20 mg / 5 mg' }, categories);
  const form = { ...EMPTY_STOCK_ITEM, ...first, ...second, expiryDate: '2090-01-31', stock: 5 as const };
  expect(buildAddStockBody(form)).toMatchObject({
    barcode: '2',
    medicineName: 'Zinc',
    strength: '20 mg / 5 mg',
  });
  // A pack that nobody knows gets nothing but its code; what was typed over the scan stays.
  const typed = { ...EMPTY_STOCK_ITEM, ...first, strengthValue: '75', batchNumber: 'B1' };
  // The order matters: withoutScanned resets the barcode too, so the new code has to be spread
  // after it. The typed 75 differs from the scanned 100 and therefore survives, while name and
  // category go back to empty.
  const third = {
    ...typed,
    ...withoutScanned(typed, first),
    ...applyBarcodeMatch('3', undefined, categories),
  };
  expect(third).toEqual({ ...EMPTY_STOCK_ITEM, strengthValue: '75', batchNumber: 'B1', barcode: '3' });
});

test('a catalogue line is sent with its identifier, and without one nothing of it', () => {
  const line = catalogueLineOf({
    id: 'c1',
    genericName: 'Paracetamol',
    strength: '500 mg',
    dosageForm: 'Tablet',
  });
  const form = {
    ...EMPTY_STOCK_ITEM,
    ...applyCatalogueLine(line),
    expiryDate: '2090-01-31',
    stock: 5 as const,
  };
  // The price is 0 because no selling price was entered, and "tablets" is derived from the dosage
  // form "Tablet".
  const linked = {
    catalogueId: 'c1',
    genericName: 'Paracetamol',
    strength: '500mg',
    category: 'tablets',
    price: 0,
  };
  expect(buildAddStockBody(form)).toMatchObject(linked);
  expect(buildAddStockBody({ ...form, catalogueLine: null })).not.toHaveProperty('catalogueId');
});

// The keys are compared in order, so this also fixes the order in which the checks add their
// problems.
test('a new item needs name, quantity and a last day after the first one', () => {
  expect(Object.keys(validateStockItemForm(EMPTY_STOCK_ITEM, true))).toEqual([
    'medicationName',
    'stock',
    'expiryDate',
  ]);
  // Two equal days are refused: the expiry date has to be later than the manufacturing date.
  const days = { manufacturingDate: '2025-01-01', expiryDate: '2025-01-01' };
  const form = { ...EMPTY_STOCK_ITEM, ...days, medicationName: 'A', stock: -1 as const };
  expect(Object.keys(validateStockItemForm(form, true))).toEqual(['stock', 'manufacturingDate']);
  const prices = {
    ...EMPTY_STOCK_ITEM,
    medicationName: 'A',
    purchasePrice: 5 as const,
    sellingPrice: 4 as const,
  };
  expect(validateStockItemForm(prices, false)).toHaveProperty('purchasePrice');
});

// Without a reorder level the limit is 10, and 10 itself is still low. The recall cases expect a
// code to match despite its "DRUG-" prefix and its case, and a key without a batch to cover every
// batch of that code.
test.each([
  [{ quantity: 10, reorderLevel: 5 }, 'in'],
  [{ quantity: 10 }, 'low'],
  [{ quantity: 11 }, 'in'],
  [{ quantity: 0, reorderLevel: 0 }, 'out'],
  [{ quantity: 50, expiryDate: '2020-01-31' }, 'expired'],
  [{ quantity: 50, drugCode: 'DRUG-X1', batchNumber: 'b7' }, 'recalled'],
  [{ quantity: 50, drugCode: 'x1', batchNumber: 'B8' }, 'in'],
  [{ quantity: 50, drugCode: 'Y', batchNumber: 'any' }, 'recalled'],
])('stock %j is "%s"', (item, state) => {
  expect(stockStateOf(stockRowOf(item), new Set(['x1::b7', 'y']))).toBe(state);
});

test('a batch is good through its last day', () => {
  // These days sit on the edges: -1 is the first expired day, 0 the last good one, 30 the last
  // critical one, 31 the first warning, and 91 the first without a colour.
  const days = [-1, 0, 30, 31, 91].map(ahead => daysToExpiry(addDays(today(), ahead)));
  expect(days.map(daysLeftText)).toEqual(['expired', '0 d left', '30 d left', '31 d left', '91 d left']);
  expect(days.map(expiryTone)).toEqual(['critical', 'critical', 'critical', 'warning', undefined]);
  expect(daysLeftText(daysToExpiry(''))).toBe('— left');
});

test('without the figures of the server one page is not taken for the shelves', () => {
  expect(stockSummary(undefined, undefined, undefined)).toMatchObject({
    medicines: undefined,
    sales: undefined,
  });
  // The server's 600 wins over the single row. lowStock is counted from that row, and sales is 0
  // because stats is there but holds no total.
  expect(stockSummary({ medicines: 600 }, {}, [row])).toMatchObject({
    medicines: 600,
    lowStock: 0,
    sales: 0,
  });
});
