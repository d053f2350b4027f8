/*
 * Checks the catalogue rules as plain functions, with no server and no rendered form. Small
 * records go through toEquipmentRow or toCatalogueRow, and the rows that come out feed the colour,
 * edit and check functions, so several tests cover a chain and not one step.
 */
import { expect, test } from 'vitest';
import type { EquipmentUse } from '../services/labEquipmentService';
import {
  catalogueErrorText,
  checkEdit,
  departmentCode,
  editOf,
  equipmentCode,
  loadColor,
  testChanges,
  testCode,
  toCatalogueRow,
  toEquipmentRow,
  turnaroundText,
} from './catalogueRules';

/**
 * A fixed moment, so that the days down do not depend on when the tests run.
 */
const NOW = Date.parse('2026-12-30T10:00:00');
/**
 * Passes an empty list for today unless told otherwise, which means "no tests yet" and not
 * "unknown".
 */
const instrument = (record: object, today: EquipmentUse[] = []) =>
  toEquipmentRow({ id: 'e', ...record }, [], today, '', NOW);

test('what is down is down, whether the server says it in its code or in our word', () => {
  const maintained = { lastMaintenanceDate: '2026-12-27T10:00:00' };
  // Exactly 72 hours make 3d. The next date is 90 days on: 4 days left of December, then 31, 28
  // and 27.
  expect(instrument({ status: 'out_of_service', ...maintained })).toMatchObject({
    isDown: true,
    status: 'Out of Service',
    daysDown: '3d',
    nextMaintenance: 'Mar 27',
  });
  expect(instrument({ status: 'Maintenance' })).toMatchObject({ isDown: true, daysDown: '—' });
  // A record without any status counts as operational.
  expect(instrument({}).isDown).toBe(false);
});

test.each([
  [0, 0, 'gray'],
  [72, 72, 'gray'],
  [140, 100, 'warning'],
])('%d tests today of the usual hundred are %d %%', (testsPerformed, share, color) => {
  // No capacity is given, so 100 applies: 140 tests would be 140 % and are held at 100.
  const row = instrument({}, [{ equipmentId: 'e', testsPerformed }]);
  expect([row.utilizationPct, loadColor(row)]).toEqual([share, expect.stringContaining(color)]);
});

test('how busy an instrument is stays open where the server does not tell', () => {
  // Lets both lists stay undefined, which the helper above cannot do.
  const of = (period?: EquipmentUse[], today?: EquipmentUse[]) =>
    toEquipmentRow({ id: 'e' }, period, today, '', NOW);
  expect(of()).toMatchObject({ todayCount: undefined, utilizationPct: undefined });
  expect(of([{ equipmentId: 'e', utilizationPct: 40 }])).toMatchObject({ utilizationPct: 40 });
  expect(of(undefined, [])).toMatchObject({ todayCount: 0, utilizationPct: 0 });
});

test.each([
  [0.5, '30 min'],
  [1, '1 hr'],
  [2, '2 hrs'],
  [24, '1 day'],
  [36, '2 days'],
  [undefined, '—'],
])('%s hours', (hours, text) => expect(turnaroundText(hours)).toBe(text));

test('codes are made of names', () => {
  expect(testCode('', 'Full Blood Count')).toBe('FULL_BLOOD_COUNT');
  expect(departmentCode('Haematology & Serology')).toBe('HAEMATOLOG');
  expect(equipmentCode(' chem 1/a ')).toBe('CHEM-1-A');
});

test('an edited test sends what changed, and says what was emptied', () => {
  const row = toCatalogueRow({
    id: 't',
    customPrice: 12,
    labTest: {
      testName: 'Potassium',
      turnaroundTimeHours: 1,
      fieldDefinitions: [{ unit: 'mmol/L', referenceRange: { low: 3.5, high: 5, criticalHigh: 6 } }],
    },
  });
  expect(row.limitsOf).toBe('');
  const panel = { fieldDefinitions: [{ label: 'Haemoglobin' }, { label: 'Platelets' }] };
  // Two definitions make a panel, so the row names the first one as owner of the limits.
  expect(toCatalogueRow({ id: 'p', labTest: panel }).limitsOf).toBe('Haemoglobin');
  // Reagents and the filled limits are sent even when nothing changed; price, turnaround and unit
  // are not.
  expect(testChanges(editOf(row), editOf(row))).toEqual({
    reagents: [],
    referenceRange: { low: 3.5, high: 5, criticalHigh: 6 },
  });
  const edit = { ...editOf(row), price: 15, criticalHigh: '', criticalLow: '2.5', unit: '' };
  // Emptied values arrive as null, while the new lower critical limit joins the untouched ones.
  expect(testChanges(editOf(row), edit)).toMatchObject({
    customPrice: 15,
    unit: null,
    referenceRange: { low: 3.5, high: 5, criticalLow: 2.5, criticalHigh: null },
  });
  // 4 is above the usual lower end of 3.5.
  expect(checkEdit({ ...edit, criticalLow: '4' }).criticalLow).toBe('Lies inside the usual range');
  expect(Object.values(checkEdit(edit)).filter(Boolean)).toEqual([]);
});

test.each([
  ['', 'Failed to add test: Unknown error'],
  ['Server is busy', 'Failed to add test: Server is busy'],
  [
    'A record with this test code already exists',
    'Test code K is already in use in this laboratory. Enter a different code.',
  ],
  ['This name already exists', 'This name already exists'],
])('a refusal "%s" is worded', (message, text) => {
  // The code appears only in the third case, where the message speaks of both a duplicate and a
  // code.
  const attempt = { action: 'Failed to add test', entity: 'Test', code: 'K' };
  expect(catalogueErrorText({ message }, attempt)).toBe(text);
});
