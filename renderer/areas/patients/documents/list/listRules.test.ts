import { expect, test } from 'vitest';
import { readCsv, toListEntry } from './documentListRules';
import {
  accessStaffName,
  offeredStaff,
  shownStaff,
  staffCategories,
  toStaffMember,
} from './staffAccessRules';

test.each([
  ['a "wrapped" document is known by its own identifier', { _id: 'x', document: { _id: 'd' } }, 'd'],
  ['… or by the one that its assignment names', { _id: 'x', document: {}, document_id: 'd' }, 'd'],
  ['a bare entry may name the document', { _id: 'x', documentId: 'd' }, 'd'],
  ['… or be it', { _id: 'd' }, 'd'],
  ['an assignment without a document has none', { _id: 'x', document: {} }, ''],
])('%s', (_, entry, id) => {
  expect(toListEntry(entry).id).toBe(id);
});

test('a row tells where it comes from, and blank lines of a table only count when asked for', () => {
  expect(toListEntry({ access: ' Assigned', document: { _id: 'd' } }).source).toBe('assigned');
  expect(readCsv('a,b\n,\n"1\n2",3\n')).toEqual([
    ['a', 'b'],
    ['1\n2', '3'],
  ]);
  expect(readCsv(',', true)).toEqual([['', '']]);
});

test.each([
  [{ name: ' Ada Low ' }, 'Ada Low'],
  [{ name: 'ada@x.org', firstName: 'Ada' }, 'Ada'],
  [{ username: 'alow', email: 'x@y.org' }, 'alow'],
  [{ email: 'ada.LOW+2@x.org' }, 'Ada Low'],
  [{ name: '007@x.org' }, '007'],
  [{}, 'Unnamed staff'],
])('%j is called %s', (member, name) => {
  expect(accessStaffName(member)).toBe(name);
});

test('staff are offered by category, each person once in a list', () => {
  const people = [
    { id: '1', name: 'Ben', roles: ['nurse', 'doctor'] },
    { id: '2', name: 'Ada', roles: ['nurse'] },
    { id: '3', name: 'Eve', roles: ['Admin'] },
    { id: '4', name: 'Tom', roles: ['porter'] },
    { id: 'me', name: 'Me', roles: ['nurse'] },
  ].map(toStaffMember);
  const asked = { currentUserId: 'me', showPrivileged: false, assigned: new Set<string>() };
  const offered = offeredStaff(people, asked);
  expect(offered.map(each => each.displayName)).toEqual(['Ada', 'Ben']);
  expect(offeredStaff(people, { ...asked, showPrivileged: true })).toHaveLength(3);
  const withAccess = offeredStaff(people, { ...asked, assigned: new Set(['4']) });
  expect(withAccess.map(each => each.displayName)).toEqual(['Ada', 'Ben', 'Tom']);
  expect(staffCategories(offered)).toEqual([
    { role: 'nurse', count: 2 },
    { role: 'doctor', count: 1 },
  ]);
  const shown = (search: string, filter: Parameters<typeof shownStaff>[1]['filter']) =>
    shownStaff(offered, { search, filter, assigned: new Set(['2']) }).map(({ title, staff }) => [
      title,
      ...staff.map(each => each.id),
    ]);
  expect(shown('', { kind: 'all' })).toEqual([['nurses', '2', '1']]);
  expect(shown('', { kind: 'assigned' })).toEqual([['nurses', '2']]);
  expect(shown('', { kind: 'role', role: 'doctor' })).toEqual([['doctors', '1']]);
  expect(shown('ada', { kind: 'role', role: 'doctor' })).toEqual([]);
});
