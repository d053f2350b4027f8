/*
 * Follows a syndrome mapping from the server's row through the form to the body that is sent, and
 * checks the counts and the caption beside it. The rows come from normalizeSyndromeMapping, so its
 * defaults are part of what is tested.
 */
import { expect, test } from 'vitest';
import { formatMappingDate, normalizeSyndromeMapping } from '../services/syndromeMapping';
import {
  createMappingBody,
  EMPTY_MAPPING,
  editedMapping,
  editMappingBody,
  formOfMapping,
  mappingCaption,
  mappingStats,
  newMapping,
} from './mappingRules';

test('a mapping is read under every name that servers have for it', () => {
  // The status under_review becomes review here; toMappingStatusParam turns it back when a mapping
  // is sent.
  const row = normalizeSyndromeMapping({
    uuid: 'u1',
    code: 'A90',
    syndromeTag: 'Dengue',
    status: 'under_review',
    confidence: '72',
    updated_at: '2025-03-05T10:00:00',
  });
  expect(row).toMatchObject({
    id: 'u1',
    code: 'A90',
    syndromeTag: 'Dengue',
    status: 'review',
    confidence: 72,
  });
  expect(row.updated).toBe('5 Mar 2025');
  // Without a status a row counts as active, and a confidence that is no number becomes 0.
  expect(normalizeSyndromeMapping({ confidence: 'high' })).toMatchObject({ status: 'active', confidence: 0 });
  expect([formatMappingDate(''), formatMappingDate('last week')]).toEqual(['', 'last week']);
});

// Empty means 0 and numbers are held between 0 and 100, while text that is no number keeps the
// former 64.
test.each([
  ['', 0],
  ['150', 100],
  ['-5', 0],
  ['abc', 64],
])('the confidence %o is saved as %i', (confidence, saved) => {
  const mapping = normalizeSyndromeMapping({ id: '1', code: 'A90', confidence: 64 });
  expect(editedMapping(mapping, { ...formOfMapping(mapping), confidence }).confidence).toBe(saved);
});

test('a change sends only what differs, and a syndrome is called by its new category', () => {
  // The syndrome equals its category, so it counts as having no name of its own and follows the
  // category.
  const before = normalizeSyndromeMapping({
    id: '1',
    code: 'A90',
    syndrome: 'Dengue',
    syndromeCategory: 'Dengue',
  });
  const after = editedMapping(before, { ...formOfMapping(before), syndromeTag: 'Acute Febrile' });
  expect(editMappingBody(after, before)).toEqual({
    syndromeCategory: 'Acute Febrile',
    syndrome: 'Acute Febrile',
  });
  expect(editMappingBody(before, before)).toEqual({});
});

test('a new mapping is sent by its code in capitals, and without what was left empty', () => {
  const body = createMappingBody(newMapping({ ...EMPTY_MAPPING, code: ' a97.1 ' }));
  // The way through JSON drops the keys that hold undefined, so the comparison sees the fields
  // that would be sent.
  expect(JSON.parse(JSON.stringify(body))).toEqual({
    icd10Code: 'A97.1',
    syndrome: 'A97.1',
    status: 'active',
    confidence: 0,
    mohNotifiable: false,
    isEnabled: true,
  });
});

test('codes that nobody has counted are not none', () => {
  expect(mappingStats({ data: { total: 4, unmappedCodes: 0 } })).toMatchObject({ total: 4, unmapped: 0 });
  expect(mappingStats({ data: { total: 4 } }).unmapped).toBeUndefined();
  expect(() => mappingStats({ _notCached: true })).toThrow('no copy');
});

test('the caption counts the rows shown where the server tells no total', () => {
  // Page 2 of 25 begins at (2 - 1) * 25 + 1 = 26 and ends at the smaller of 50 and 31.
  expect(mappingCaption(2, 25, 31, 6)).toBe('Showing 26–31 of 31 records');
  expect(mappingCaption(1, 25, 0, 3)).toBe('3 records');
});
