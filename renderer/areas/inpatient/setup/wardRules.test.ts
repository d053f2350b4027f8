/*
 * Checks the ward rules without a server or a screen: what `checkWard` refuses, what `wardBody`
 * sends, how missing beds are counted and numbered, and how lists word the bed count. The wards
 * and beds are built with `wardOf` and `bedOf`, so they have the shape that the services produce.
 */
import { expect, test } from 'vitest';
import { bedOf } from '../services/bed';
import { normalizeWardDepartmentIds, wardOf } from '../services/bedRecords';
import { bedCountText, bedsOfBatch, checkWard, missingBeds, wardBody, wardDraftOf } from './wardRules';

const ward = wardOf({ _id: 'w', name: "St. Mary's Ward 2", type: 'icu', capacity: 20, floor: 'Floor 1' });
const beds = (...numbers: string[]) => numbers.map(bedNumber => bedOf({ _id: bedNumber, bedNumber }));

test('a ward must have a name, a type, a department and room for its beds', () => {
  expect(checkWard(wardDraftOf(), 0)).toEqual({
    name: 'Please enter a ward name.',
    type: 'Please select a ward type.',
    departmentIds: 'Please select at least one department.',
  });
  // The sample ward has no departments, so one is added; otherwise the empty result below could
  // not be reached.
  const draft = { ...wardDraftOf(ward), departmentIds: ['d1'] };
  expect(checkWard(draft, 12)).toEqual({});
  expect(checkWard({ ...draft, capacity: '10' }, 12).capacity).toMatch(/^Capacity cannot be less than 12 /);
  // With 0 beds the lower limit is off. With beds, "ten" would count as 0 and the message about
  // existing beds would replace this one.
  expect(checkWard({ ...draft, capacity: 'ten' }, 0).capacity).toBe('Please enter a whole number.');
});

test('what was emptied is cleared on the server, and left out of a new ward', () => {
  const draft = { ...wardDraftOf(ward), floor: ' ', capacity: '' };
  expect(wardBody(draft, false)).toMatchObject({ floor: null, capacity: null, isActive: true });
  // Any status but 'active' gives `isActive: false`. The blank floor and capacity are left out,
  // where the update above sends null.
  expect(wardBody({ ...draft, status: 'closed' }, true)).toEqual({
    name: "St. Mary's Ward 2",
    type: 'icu',
    status: 'closed',
    isActive: false,
    genderPolicy: 'mixed',
    departmentIds: [],
  });
});

test('missing beds are numbered after the highest there is', () => {
  // Two of 5 beds exist, so 3 are missing, and the highest number 7 makes 8 the first. The prefix
  // is the first six letters or digits of the name.
  const batch = missingBeds(ward, '5', beds('STMARY-01', 'STMARY-07'));
  expect(batch).toMatchObject({ prefix: 'STMARY', bedType: 'icu', count: '3', first: '8' });
  expect(bedsOfBatch({ ...batch, dailyRate: '12.5' }, 'w').map(bed => bed.bedNumber)).toEqual([
    'STMARY-08',
    'STMARY-09',
    'STMARY-10',
  ]);
  expect(bedsOfBatch(batch, 'w')[0]).toMatchObject({ status: 'available', wardId: 'w', dailyRate: 0 });
  expect(bedsOfBatch({ ...batch, dailyRate: '12,50' }, 'w')[0]).toMatchObject({ dailyRate: 12.5 });
  // A name without letters or digits falls back to 'BED', and a ward type that is no bed type to
  // 'standard'.
  expect(missingBeds({ name: '—', type: 'surgical' }, '', [])).toMatchObject({
    prefix: 'BED',
    bedType: 'standard',
    count: '0',
    first: '1',
  });
});

test('lists say how many beds are missing', () => {
  const text = (totalBeds: number, capacity?: number) => bedCountText(wardOf({ totalBeds, capacity })).text;
  expect([text(1, 1), text(1, 4), text(12), text(3, 3)]).toEqual([
    '1 Bed',
    '1 of 4 Beds',
    '12 Beds',
    '3 Beds',
  ]);
});

// Ids are read from objects under different keys, and an entry without one is dropped.
test.each([
  [{ departmentIds: [], departments: [{ _id: 'a' }, { value: 'b' }, {}] }, ['a', 'b']],
  [{ department: { id: 'c' } }, ['c']],
  [undefined, []],
])('the departments of %j are %j', (from, ids) => {
  expect(normalizeWardDepartmentIds(from)).toEqual(ids);
});
