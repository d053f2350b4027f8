import { describe, expect, test } from 'vitest';
import {
  expectAnswer,
  expectKnown,
  expectList,
  expectPage,
  expectRecord,
  firstOf,
  idOf,
  listOf,
  recordOf,
  recordOrNone,
  totalOf,
} from './answers';
import { apiErrorMessage } from './errors';
import { path, queryOf } from './paths';
import { normalizeRoleName } from './roles';

const rows = [{ _id: 'a' }, { _id: 'b' }];

test.each([
  ['a bare list', rows],
  ['data', { data: rows, total: 2 }],
  ['data of data', { data: { data: rows } }],
  ['its own name', { patients: rows }],
  ['its own name in data', { data: { patients: rows, items: [] } }],
  ['a usual name', { data: { items: rows, meta: { total: 2 } } }],
])('finds the list under %s', (_name, answer) => {
  expect(listOf(answer, 'patients')).toEqual(rows);
});

test('an answer without a list is no empty list for those who must know', () => {
  expect(expectList({ data: [] })).toEqual([]);
  for (const answer of [undefined, null, '<html>', { message: 'hello' }]) {
    expect(listOf(answer)).toEqual([]);
    expect(() => expectList(answer)).toThrow('could not be read');
  }
});

test('a gap in a list is no record, and nothing but gaps is no empty list', () => {
  expect(listOf({ data: [null, ...rows] })).toEqual(rows);
  expect(expectList([...rows, null])).toEqual(rows);
  expect(() => expectList([null])).toThrow('could not be read');
});

test.each([
  ['nothing', undefined],
  ['null', null],
  ['a wrapper around nothing', { success: true, data: null }],
  ['its name around nothing', { data: { visit: null } }],
])('%s means that there is no record, where there may be none', (_name, answer) => {
  expect(recordOrNone(answer, 'visit')).toBeUndefined();
  expect(recordOf(answer, 'visit')).toBeUndefined();
  expect(() => expectRecord(answer, 'visit')).toThrow('could not be read');
});

test('neither a page of somebody else nor a missing copy means that there is none', () => {
  for (const answer of ['<html>', rows, { data: rows }, {}, { success: true, message: 'Welcome' }]) {
    expect(() => recordOrNone(answer, 'visit')).toThrow('could not be read');
  }
  const noCopy = { data: [], _offlineCache: true, _notCached: true };
  for (const read of [expectList, expectPage, expectRecord, recordOrNone]) {
    expect(() => read(noCopy)).toThrow('no copy of it');
  }
  const entered = { ...noCopy, data: rows };
  expect(expectPage({ ...entered, total: 5 })).toEqual({ rows, total: 5 });
});

test('figures are made of any answer that says something, and of no other', () => {
  const none = { success: true, data: null };
  for (const answer of [[], rows, { data: [] }, none, { data: { cases: 0 } }, { cases: 0 }])
    expect(expectAnswer(answer)).toBe(answer);
  for (const answer of [undefined, null, '<html>', {}, { data: {} }, { success: true, message: 'Welcome' }]) {
    expect(() => expectAnswer(answer)).toThrow('could not be read');
    expect(expectKnown(answer)).toBe(answer);
  }
  for (const data of [null, []])
    for (const read of [expectAnswer, expectKnown])
      expect(() => read({ data, _offlineCache: true, _notCached: true })).toThrow('no copy of it');
});

test('finds the record, its identifier and the total', () => {
  expect(recordOf({ data: { patient: { _id: 'p' } } }, 'patient')).toEqual({ _id: 'p' });
  expect(recordOf({ patient: { _id: 'p' } }, 'patient')).toEqual({ _id: 'p' });
  expect(recordOf({ _id: 'p', data: null })).toEqual({ _id: 'p', data: null });
  expect(recordOf({ data: rows })).toBeUndefined();
  expect([idOf({ id: 7 }), idOf({ _id: '', id: 'x' }), idOf('x'), idOf(null)]).toEqual(['7', 'x', 'x', '']);
  expect([totalOf({ data: [], meta: { total: '12' } }), totalOf({ total: 0 }), totalOf(rows)]).toEqual([
    12,
    0,
    undefined,
  ]);
  expect(firstOf(undefined, '', 0, 5)).toBe(0);
});

describe('paths', () => {
  test('an identifier cannot leave its segment', () => {
    expect(path`/patients/${'a/../b?x=1#y'}/notes`).toBe('/patients/a%2F..%2Fb%3Fx%3D1%23y/notes');
    expect(path`/items?name=${'a&b=c'}&empty=${''}`).toBe('/items?name=a%26b%3Dc&empty=');
    expect(() => path`/patients/${'..'}/notes`).toThrow('no identifier');
  });

  test('a missing identifier never addresses the whole collection', () => {
    const missing = undefined as unknown as string;
    expect(() => path`/patients/${missing}`).toThrow('identifier is missing');
    expect(() => path`/patients/${' '}`).toThrow('identifier is missing');
  });

  test('a query leaves out what is not given', () => {
    expect(queryOf({ search: 'a b', page: 0, status: '', ward: undefined })).toBe('?search=a+b&page=0');
    expect(queryOf({ ward: null })).toBe('');
  });
});

test.each([
  [
    { data: { message: ['Name is missing', 'Age is wrong'] }, message: 'HTTP 400' },
    'Name is missing. Age is wrong',
  ],
  [{ response: { data: { message: 'Taken' } } }, 'Taken'],
  [new Error('No space left'), 'No space left'],
  [{ message: '   ' }, 'Fallback'],
  [{ data: { message: [] } }, 'Fallback'],
  [null, 'Fallback'],
])('words the error %j', (error, text) => {
  expect(apiErrorMessage(error, 'Fallback')).toBe(text);
});

test('roles are compared in one form', () => {
  expect(normalizeRoleName(' Head_Nurse ')).toBe('head nurse');
  expect(normalizeRoleName({ name: 'PLATFORM   ADMIN' })).toBe('platform admin');
  expect(normalizeRoleName(undefined)).toBe('');
});
