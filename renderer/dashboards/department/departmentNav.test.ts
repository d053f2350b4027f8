/*
 * Checks the pure functions that turn departments, entry ids and notices into places. Two made-up
 * departments serve nearly all cases: one whose members the person manages and one where they do
 * not.
 */
import { expect, test } from 'vitest';
import type { MyDepartment } from '#areas/departments/services/workspace/access';
import { departmentEntries, firstPlace, navIdOf, noticePlace, placeOfNav } from './departmentNav';

/**
 * The id doubles as the name, which keeps the expected labels readable. No `source` is given, so
 * neither department counts as headed unless a test adds it.
 */
const department = (_id: string, canManageMembers: boolean) =>
  ({
    _id,
    name: _id,
    specialtyModule: '',
    access: { canManageMembers, tabs: { registration: 'view' } },
  }) as unknown as MyDepartment;
const [own, other] = [department('medicine', true), department('dental', false)];

test('only the open department shows its screens', () => {
  const labels = departmentEntries([own!, other!], 'dental').map(({ label }) => label);
  // The first three entries are the list and both departments; the screens follow `dental`
  // directly because it is the open one and stands last.
  expect(labels.slice(0, 5)).toEqual(['My departments', 'medicine', 'dental', 'Overview', 'Patients']);
});

test('an entry leads back to its place', () => {
  const place = { departmentId: 'a-1', screen: 'queue' };
  expect(placeOfNav(navIdOf(place))).toEqual(place);
  // An id without a third part is the department itself and leads to its overview.
  expect(placeOfNav('dept:a-1')).toEqual({ departmentId: 'a-1', screen: 'overview' });
  expect(placeOfNav('settings')).toBeUndefined();
});

// In the first row the tab is dropped, since `dental` has no staff screen. In the last, the target
// is not found and two unheaded departments remain, so none is preferred.
test.each([
  [
    { target: 'dental', tab: 'access' },
    { departmentId: 'dental', screen: 'overview' },
  ],
  [
    { target: 'medicine', tab: 'access' },
    { departmentId: 'medicine', screen: 'staff', tab: 'access' },
  ],
  [{ target: 'gone' }, undefined],
])('sent to %j, somebody begins at %j', (asked, place) => {
  expect(firstPlace([own!, other!], asked)).toEqual(place);
  // A single department is chosen even without a target.
  expect(firstPlace([other!], {})).toEqual({ departmentId: 'dental', screen: 'overview' });
});

test('who heads one of their departments begins there', () => {
  // Heading `dental` narrows the choice to that one, but a target is looked up among all
  // departments and therefore wins.
  const headed = { ...other!, access: { ...other!.access, source: 'head_of_department' } } as MyDepartment;
  expect(firstPlace([own!, headed], {})).toEqual({ departmentId: 'dental', screen: 'overview' });
  expect(firstPlace([own!, headed], { target: 'medicine' })?.departmentId).toBe('medicine');
});

test('a notice about a referral opens it in the department that is asked', () => {
  const notice = (departmentId?: string) => ({ type: 'referral', data: { referralId: 'r1', departmentId } });
  const placeOf = (departmentId?: string) => noticePlace(notice(departmentId), [own!, other!])?.departmentId;
  // An unknown department falls back to the open one and, as none is given here, to the first of
  // the list.
  expect([placeOf('dental'), placeOf('elsewhere')]).toEqual(['dental', 'medicine']);
  expect(noticePlace({ type: 'task' }, [own!])).toBeUndefined();
});

// The monthly return is decided before the right to manage members is looked at, so it reaches
// `specialty` in `dental` too. A department that is not among the person's own gives no place.
test.each([
  [
    { departmentId: 'medicine', subtype: 'access' },
    { screen: 'staff', asked: { view: 'access' } },
  ],
  [
    { departmentId: 'medicine', subtype: 'staff' },
    { screen: 'staff', asked: { view: 'requests' } },
  ],
  // Whoever doesn't run it has no such screen.
  [
    { departmentId: 'dental', subtype: 'access' },
    { screen: 'overview', asked: {} },
  ],
  [
    { departmentId: 'dental', subtype: 'return' },
    { screen: 'specialty', asked: {} },
  ],
  [{ departmentId: 'elsewhere', subtype: 'access' }, undefined],
])('a notice about %j opens %j', (data, place) => {
  const found = noticePlace({ type: 'department', data }, [own!, other!]);
  // For the last row `place` is undefined and is compared as such; the others get the notice's
  // department added.
  expect(found).toEqual(place && { departmentId: data.departmentId, ...place });
});

test('what became of a form that a department asked for is read among its forms', () => {
  const notice = { type: 'administrative', data: { subtype: 'form', departmentId: 'dental' } };
  // `dental` is not managed by this person, and the forms open all the same: this case asks only
  // for membership in the list.
  expect(noticePlace(notice, [own!, other!])).toEqual({
    departmentId: 'dental',
    screen: 'forms',
    asked: { requests: 'all' },
  });
});
