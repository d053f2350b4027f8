/*
 * Checks the rules behind the asset register and the parts store without rendering anything.
 * Dates, orders, import lines and stock amounts are passed in as plain values, with the record
 * helpers filling in the fields a case does not name.
 */
import { expect, test } from 'vitest';
import { maintenanceAsset, readImport, storePart } from '../services/maintenanceRecords';
import { amountText, inAndOut, isLow, waitingOf } from '../store/storeRules';
import { importReport, inOrder, isServicingDue, placesText } from './assetRules';

// Seven days from 2 March is 9 March, which still counts; the 10th does not. An empty date means
// no servicing is planned.
test.each([
  ['2026-03-01', true],
  ['2026-03-09', true],
  ['2026-03-10', false],
  ['', false],
])('next serviced on "%s": due on 2 March is %s', (nextService, due) => {
  expect(isServicingDue({ nextService }, '2026-03-02')).toBe(due);
});

test('assets stand by place or by trade, each by its code', () => {
  const assets = [
    maintenanceAsset({ code: 'AS 0101', location: 'Plant room' }),
    maintenanceAsset({ code: 'AS 0020', location: 'Plant room', trade: 'Plumbing' }),
    maintenanceAsset({ code: 'AS 0300', location: 'Kitchen', trade: 'Plumbing' }),
  ];
  const codes = (by: 'location' | 'trade') => inOrder(assets, by).map(({ code }) => code.slice(3));
  expect(codes('location')).toEqual(['0300', '0020', '0101']);
  // Both plumbing assets share a trade, so the code decides and the kitchen no longer comes first.
  // The one without a trade goes last.
  expect(codes('trade')).toEqual(['0020', '0300', '0101']);
  expect(placesText(assets.slice(0, 1))).toBe('1 assets across 1 location.');
});

test('an import names the lines of the file, also behind one that is skipped', () => {
  const report = importReport(
    readImport({
      count: 2,
      problems: ['Row 3: no name.'],
      preview: [{ name: 'Pump' }, { name: 'Lift', location: 'Main' }],
    }),
  );
  expect(report.summary).toBe('2 assets will be added · 1 row skipped');
  expect(report.rows?.map(({ line, name = '' }) => `${line} ${name}`)).toEqual(['3 ', '2 Pump', '4 Lift']);
});

test('a part is low at its reorder level, and what waits here is counted beside it', () => {
  expect([0, 4, 5].map(balance => isLow(storePart({ balance, reorderAt: 4 })))).toEqual([true, true, false]);
  expect([amountText(24, 'each'), amountText(140, 'm')]).toEqual(['24', '140 m']);
  // The sign of an adjustment picks the side, and the amount is shown without it.
  expect(inAndOut({ type: 'adjusted', quantity: -3 })).toEqual({ went: 3 });
  expect(inAndOut({ type: 'issued', quantity: 2 })).toEqual({ went: 2 });
  const change = (type: string, quantity: number) => ({
    kind: 'new',
    fields: { partId: 'p1', type, quantity },
  });
  const waiting = [change('received', 10), change('issued', 3)] as unknown as Parameters<typeof waitingOf>[0];
  // Ten received less three issued leaves 7 for p1. Changes to another part do not count, so p2
  // stays at 0.
  expect([waitingOf(waiting, 'p1'), waitingOf(waiting, 'p2')]).toEqual([7, 0]);
});
