/*
 * Pins how a ward's departments are read, changed and labelled. The wards carry either identifiers
 * or only names, and the same ward is read against two lists: one where the names are distinct,
 * and one where two departments share a name.
 */
import { expect, test } from 'vitest';
import type { Ward } from '#areas/inpatient/services/bedManagementService';
import { departmentOf } from '../../services/department';
import { changedLinks, departmentsOfWard, isLinked, wardTypeLabel } from './wardLinks';

/**
 * Fields in `more` are spread last, so they win over the defaults; without them the ward names no
 * department at all.
 */
const ward = (more: object): Ward => ({ id: 'w1', name: 'Ward 1', type: '', totalBeds: 4, ...more });
/**
 * The third name differs from the second only in case and a trailing space, so the two count as
 * one name.
 */
const [surgery, dental, other] = [
  { _id: 'd1', name: 'Surgery' },
  { _id: 'd2', name: 'Dental' },
  { _id: 'd3', name: 'dental ' },
].map(departmentOf);
const all = [surgery!, dental!];

test('a ward that names its departments is read by their names, unless two share one', () => {
  const served = ward({ departments: [' surgery', 'Dental'] });
  expect(departmentsOfWard(served, all)).toEqual(['d1', 'd2']);
  expect(departmentsOfWard(served, [...all, other!])).toBeUndefined();
  // With "Dental" shared by two departments no identifiers can be given, so the link is decided by
  // comparing names alone.
  expect(isLinked(served, dental!, [...all, other!])).toBe(true);
  expect(changedLinks(served, { department: dental!, all: [...all, other!], link: false })).toContain(
    "couldn't be read here",
  );
});

test('a ward keeps at least one department', () => {
  const own = ward({ departmentIds: ['d1'] });
  // Taking d1 out of ['d1'] would leave an empty list, so a text comes back instead of an array.
  expect(changedLinks(own, { department: surgery!, all, link: false })).toContain('needs at least one');
  expect(changedLinks(own, { department: dental!, all, link: true })).toEqual(['d1', 'd2']);
});

test('types read as words', () => {
  expect(['', 'NICU', 'hdu', 'high_dependency'].map(wardTypeLabel)).toEqual([
    'General',
    'NICU',
    'HDU',
    'High Dependency',
  ]);
});
