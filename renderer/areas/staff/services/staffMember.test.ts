/*
 * Feeds staffMemberOf the differing shapes in which servers send people, and expects the same
 * record from each. accountOf is then tried on records read that way, since it relies on the
 * userId and _id they carry.
 */
import { expect, test } from 'vitest';
import { accountOf, staffMemberOf } from './staffMember';

test.each([
  { _id: 's1', userId: 'u1', firstName: 'Mary', lastName: 'Kila', role: 'Nurse' },
  { id: 's1', user: { _id: 'u1', firstName: 'Mary', lastName: 'Kila' }, staffType: 'Nurse' },
  { _id: 's1', userId: { _id: 'u1' }, name: 'Mary Kila', roles: [{ name: 'Nurse' }] },
])('one person reads alike in %j', sent => {
  expect(staffMemberOf(sent)).toMatchObject({ _id: 's1', userId: 'u1', name: 'Mary Kila', role: 'Nurse' });
});

test('who is switched off in either way is not active', () => {
  // The first says nothing of either field and counts as active; the third is judged by its status
  // alone, compared in lower case.
  const people = [{}, { isActive: false }, { status: 'Inactive' }].map(staffMemberOf);
  expect(people.map(({ isActive, status }) => [isActive, status])).toEqual([
    [true, 'active'],
    [false, 'inactive'],
    [false, 'inactive'],
  ]);
});

test('a department comes as a word or a record, and the account goes before the staff record', () => {
  // The word holds no id, so that comes from departmentId; the record supplies both name and id.
  const [word, record] = [
    { _id: 's1', department: 'Surgery', departmentId: 'd1' },
    { _id: 's1', userId: 'u1', department: { _id: 'd1', name: 'Surgery' } },
  ].map(staffMemberOf);
  for (const each of [word, record])
    expect(each).toMatchObject({ department: 'Surgery', departmentId: 'd1' });
  // Without a userId the first falls back to its _id.
  expect([word!, record!].map(accountOf)).toEqual(['s1', 'u1']);
});

test('a list is read under the names that servers give it', () => {
  const rows = [{ _id: 's1' }];
  for (const answer of [rows, { data: { staff: rows } }, { data: { users: rows } }])
    expect(staffMemberOf.list(answer)).toMatchObject(rows);
});
