/*
 * Checks the rules behind the medicine list with plain values, without rendering a component or
 * calling a server. The cases follow a file from its text through reading to the trial report,
 * then cover editing rights, stock, the fields that an edit or a bulk change sends, and the
 * interval limits. Each test builds its own input, so they can run in any order.
 */
import { expect, test } from 'vitest';
import { bulkFieldsOf } from './BulkChangeModal';
import { changesOf } from './MedicineFormModal';
import { canEditMedicineList, drugStockOf, findMedicines, stockSentence } from './medicineList';
import { importReportOf, readMedicines } from './medicinesCsv';
import { intervalProblem } from './prnInterval';

test('a file of medicines is read by its headings, the leftmost of two names counts', () => {
  // "Drug" and "Generic Name" both name the generic name, so x and y under the second are ignored.
  // The quoted cell holds a comma and doubled quotes, the leading mark must not spoil the first
  // heading, and the empty ATC cell must leave no field behind.
  const text = '\ufeffDrug,Generic Name,Form,ATC\r\n"Amoxicillin, ""oral""",x,Capsule,\r\n,y\r\n';
  expect(readMedicines(text)).toEqual([
    { genericName: 'Amoxicillin, "oral"', dosageForm: 'Capsule' },
    { genericName: '' },
  ]);
});

// The first file has a heading but no medicine, the second spells its heading with an underscore
// that no alias has, and the third is one row over the limit.
test.each([
  ['Name\n\n', /needs a header row/],
  ['Generic_Name\nx', /No "Generic Name" column found/],
  [`Name\n${'x\n'.repeat(5_001)}`, /At most 5,000 medicines/],
])('a file that can not be imported is refused here', (text, reason) => {
  expect(() => readMedicines(text)).toThrow(reason);
});

test('only rows that are left out are listed after a trial', () => {
  const rows = [
    { line: 2, genericName: 'A', action: 'add' },
    { line: 3, genericName: '', action: 'invalid', reason: 'no name' },
  ];
  // The summary lacks update and unchanged, which must read as 0 and not vanish from the sentence.
  expect(importReportOf({ summary: { add: 1, invalid: 1 }, rows })).toEqual({
    ready: 1,
    summary: '1 to add · 0 to update · 0 unchanged · 1 skipped',
    rows: [{ line: 3, name: '(empty)', text: 'Problem: no name', wrong: true }],
  });
});

test.each([
  [{ roles: [{ name: 'Facility Admin' }] }, true],
  [{ role: 'Facility-Owner' }, true],
  [{ role: 'admin', roles: ['pharmacist'] }, true],
  [{ roles: ['pharmacist'] }, false],
])('who may change the list: %o', (user, may) => {
  expect(canEditMedicineList(user)).toBe(may);
});

test('what the pharmacy does not stock at all counts as out of stock', () => {
  const answer = {
    summary: { inStock: 1, total: 3, unknown: 0 },
    pharmacyLinked: true,
    items: [
      { drugId: 'a', status: 'in_stock', quantity: 4 },
      { drugId: 'b', status: 'not_stocked' },
      { drugId: 'c', status: 'out_of_stock' },
    ],
  };
  const stock = drugStockOf(answer);
  const rows = ['a', 'b', 'c'].map(_id => ({ _id, genericName: `Medicine ${_id}` }));
  // The search matches all three names, so the filter alone decides that 'a' drops out.
  expect(findMedicines(rows, 'medicine', 'out_of_stock', stock).map(row => row._id)).toEqual(['b', 'c']);
  expect(stockSentence(stock)).toBe('1 of 3 in stock at your pharmacy');
});

test('an edit sends what differs, an emptied text as none; a bulk change only what was chosen', () => {
  const first = {
    genericName: 'A',
    brandName: 'B',
    strength: '',
    dosageForm: '',
    atcCode: '',
    awareCategory: '',
    isHighAlert: false,
    notes: '',
  };
  expect(changesOf(first, { ...first, brandName: '' })).toEqual({ brandName: null });
  const none = {
    status: 'keep',
    restrictionRule: '',
    approver: '',
    reason: '',
    aware: 'keep',
    highAlert: 'no',
  };
  expect(bulkFieldsOf(none)).toEqual({ isHighAlert: false });
  // A rule was typed, but the chosen status is 'formulary', so both restriction fields go out as
  // null instead of the typed text.
  expect(bulkFieldsOf({ ...none, highAlert: 'keep', status: 'formulary', restrictionRule: 'typed' })).toEqual(
    {
      formularyStatus: 'formulary',
      restrictionRule: null,
      requiresApprovalFrom: null,
    },
  );
});

test.each([
  ['', /positive/],
  [0, /positive/],
  [4, /between 5 minutes/],
  [90.5, /between 5 minutes/],
  [1440, undefined],
  ['45', undefined],
])('an interval of %s minutes', (entered, problem) => {
  const found = intervalProblem(entered);
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeUndefined();
});
