/*
 * Pins down the rules for the texts, import targets and cell order of the menu pages. Weeks and
 * dishes pass through `readMenu` first, so the rules meet records in the shape the pages use.
 */
import { expect, test } from 'vitest';
import { readMenu } from '../services/cateringRecords';
import { dishesAt, gapsInWords, importTarget, menuDetail } from './menuRules';

const weekWith = (week: object) => readMenu({ week }).week;
/**
 * 2 March 2026 is a Monday, as a week's start has to be.
 */
const shown = { kind: 'week', weekStart: '2026-03-02' } as const;

// The first row also tests the time zone: 22:05 UTC on 26 February is already 08:05 on the 27th in
// Port Moresby.
test.each([
  [
    { status: 'published', publishedAt: '2026-02-26T22:05:00Z', publishedByName: 'Rose Bina' },
    /^Published Fri 27 Feb by Rose Bina\. /,
  ],
  [{ status: 'draft', source: 'cycle', cycleWeek: 3 }, /^Draft, filled from cycle week 3\. /],
  [{ status: 'draft', source: 'import' }, /^Draft, imported\. /],
  [{ status: 'draft' }, /^Draft\. Nurses keep seeing/],
])('%o says so under the title', (week, detail) => {
  expect(menuDetail(shown, weekWith(week), false, 4, 'Pacific/Port_Moresby')).toMatch(detail);
});

test('a week that could not be loaded is not called empty', () => {
  // The third argument alone tells a failed load from a week without a menu.
  expect(menuDetail(shown, undefined, true)).toBe('');
  expect(menuDetail(shown, undefined, false)).toBe('No menu for this week yet.');
});

test('nothing is imported over what the wards see: the next week from today is offered', () => {
  const published = weekWith({ status: 'published' });
  // 18 March 2026 is a Wednesday, so the next Monday is the 23rd.
  expect(importTarget(shown, published, '2026-03-18')).toEqual({ weekStart: '2026-03-23' });
  expect(importTarget(shown, weekWith({ status: 'draft' }), '2026-03-18')).toEqual({
    weekStart: '2026-03-02',
  });
  expect(importTarget({ kind: 'cycleWeek', cycleWeek: 2 }, undefined, '2026-03-18')).toEqual({
    cycleWeek: 2,
  });
});

test('a cell lists the usual dish first, and gaps beyond three are counted', () => {
  const dish = (diet: string) => ({ dayIndex: 0, meal: 'lunch', diet, dish: diet });
  // Given in reverse, so the order expected below cannot come from the input.
  const { items } = readMenu({ items: ['special', 'soft', 'normal'].map(dish) });
  expect(dishesAt(items, 0, 'lunch').map(({ diet }) => diet)).toEqual(['normal', 'soft', 'special']);
  const gaps = [0, 1, 2, 3, 4].map(dayIndex => ({ dayIndex, meal: 'lunch', diet: 'soft' }));
  expect(gapsInWords(gaps)).toBe(
    'Mon lunch has no soft dish. Tue lunch has no soft dish. Wed lunch has no soft dish and 2 more.',
  );
});
