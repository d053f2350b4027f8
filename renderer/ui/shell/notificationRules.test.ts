/*
 * Checks how raw notices become items of the bell, how many count as unread, and where each one
 * leads. The destination depends on the notice and on the views that a dashboard has, so the same
 * notice is tried against several sets of views. The last tests pass an item from bellItems on to
 * openNotified and look at the arguments that reach navigate.
 */
import { expect, test, vi } from 'vitest';
import { bellItems, notifiedPart, notifiedView, unreadCount } from './notificationRules';
import { openNotified } from './openNotified';
import type { Navigate } from './views';

/**
 * A fixed moment handed in as an argument keeps the relative times the same on every run.
 */
const now = Date.parse('2026-03-04T12:00:00Z');

test('the unread count trusts the server less what was read on this device', () => {
  const items = bellItems({ data: [{ _id: 'a' }, { _id: 'b' }, { _id: 'c' }] }, ['a', 'b'], now);
  // The server says 5 and two were read here, which leaves 3. Without a number from the server the
  // items themselves are counted: three less two is 1.
  expect(unreadCount(items, 5)).toBe(3);
  expect(unreadCount(items)).toBe(1);
});

test('an item finds its words wherever the server put them', () => {
  const [first, second] = bellItems(
    [{ id: 1, type: 'alert', data: { body: 'Bed 4' }, createdAt: '2026-03-04T10:30:00Z' }, { id: 2 }],
    [],
    now,
  );
  // With no title the type serves as one, the message comes from data.body, and the number 1
  // becomes a string. From 10:30 to 12:00 are 90 minutes, told as 1 hour.
  expect(first).toMatchObject({ id: '1', title: 'alert', message: 'Bed 4', time: '1 hour ago', read: false });
  expect(second).toMatchObject({ title: 'Alert', message: '', time: '' });
});

test('a notice about shifts leads to the view that this dashboard has for them', () => {
  // Views are given as the keys of an object; the values can stay empty here.
  const nurse = { myShifts: {}, rosterBoard: {} };
  expect(notifiedView({ type: 'shift' }, nurse)).toBe('myShifts');
  expect(notifiedView({ type: 'staffing' }, nurse)).toBe('rosterBoard');
  // Both views of this dashboard could deal with staffing, but the subtype beds prefers
  // wardStaffing to commandCentre.
  const beds = { type: 'staffing', data: { subtype: 'beds' } };
  expect(notifiedView(beds, { commandCentre: {}, wardStaffing: {} })).toBe('wardStaffing');
  const leave = { type: 'staffing', data: { subtype: 'leave' } };
  expect(notifiedView(leave, { staff: {}, rosterBoard: {} })).toBe('staff');
  // A type that leads nowhere gives undefined, not some default view.
  expect(notifiedView({ type: 'alert' }, nurse)).toBeUndefined();
  expect(notifiedPart({ type: 'staffing', data: { subtype: 'attention' } })).toEqual({ part: 'attention' });
  // Leave is recognised as a type and as a subtype of staffing, with the same part as result;
  // staffing without a subtype falls to the overview.
  const onLeave = [{ type: 'leave' }, { type: 'staffing', data: { subtype: 'leave' } }, { type: 'staffing' }];
  expect(onLeave.map(notifiedPart)).toEqual([{ part: 'leave' }, { part: 'leave' }, { part: 'overview' }]);
  // It is nobody's case yet.
  expect(notifiedPart({ type: 'theatre', data: { subtype: 'emergency' } })).toEqual({ part: 'team' });
  expect(notifiedPart({ type: 'theatre', data: { subtype: 'request' } })).toEqual({ part: 'requests' });
  expect(notifiedPart({ type: 'alert' })).toBeUndefined();
  // One dashboard with four candidates: the subtype alone picks among them, and the empty one ends
  // at facility-requests.
  const workshop = { dashboard: {}, requests: {}, procurement: {}, 'facility-requests': {} };
  const notice = (subtype: string) => notifiedView({ type: 'maintenance', data: { subtype } }, workshop);
  expect(['workshop', 'purchase', 'job', ''].map(notice)).toEqual([
    'requests',
    'procurement',
    'dashboard',
    'facility-requests',
  ]);
  // The kitchen answers requests, and asks for repairs of its own.
  const kitchen = { today: {}, requests: {}, 'facility-requests': {} };
  expect(notifiedView({ type: 'catering', data: { subtype: 'kitchen' } }, kitchen)).toBe('requests');
  // Views and subtype are the same as for catering, so here the type makes the difference.
  expect(notifiedView({ type: 'meals', data: { subtype: 'kitchen' } }, kitchen)).toBe('today');
  const wards = { type: 'pharmacy', data: { subtype: 'wards' } };
  expect(notifiedView(wards, { stock: {}, 'ward-stock': {} })).toBe('ward-stock');
  // The wards read critical results on their first page.
  expect(notifiedView({ type: 'critical_result' }, { dashboard: {}, tasks: {} })).toBe('dashboard');
  expect(notifiedView({ type: 'transfusion' }, { bloodBank: {} })).toBe('bloodBank');
  // Surgeons on call are sent to the bookings, where they take an emergency over.
  expect(notifiedView({ type: 'theatre' }, { theatreBookings: {} })).toBe('theatreBookings');
  // Who may work where is decided in the staff list, and asked for in the department.
  const staffing = { type: 'department', data: { subtype: 'staff' } };
  // The staff list comes first, and the department's workspace is used only where that list is
  // missing. The part stays the same, since notifiedPart is not told the views.
  expect(notifiedView(staffing, { departmentWorkspace: {}, staff: {} })).toBe('staff');
  expect(notifiedView(staffing, { departmentWorkspace: {} })).toBe('departmentWorkspace');
  expect(notifiedPart(staffing)).toEqual({ part: 'requests' });
});

test('a notice about a referral opens it, where the dashboard has referrals', () => {
  const opened: unknown[] = [];
  // Collects the arguments of each call as one array, so a call without options shows up as an
  // array of one element.
  const navigate = ((...place: unknown[]) => opened.push(place)) as unknown as Navigate;
  const [notice] = bellItems([{ _id: 'n', type: 'referral', data: { referralId: 'r1' } }], []);
  openNotified(notice!, { referrals: {}, patientDetails: {} }, navigate);
  openNotified(notice!, { departmentWorkspace: {} }, navigate);
  // The second dashboard has no referrals, so the notice opens its workspace, without passing on
  // the referral.
  expect(opened).toEqual([['referrals', { referralId: 'r1' }], ['departmentWorkspace']]);
});

test('a notice about a consultation opens it in the patient’s record', () => {
  const navigate = vi.fn<Navigate>();
  const [notice] = bellItems(
    [{ _id: 'n', type: 'consultation', patientId: 'p1', consultationId: 'asked' }],
    [],
  );
  openNotified(notice!, { patientDetails: {} }, navigate);
  // The patient's identifier moves to _id, and as the notice carries no name, an empty one is
  // passed on.
  expect(navigate).toHaveBeenCalledWith('patientDetails', { _id: 'p1', name: '', consultationId: 'asked' });
});

test('a notice about a form opens the request for it, or to publish it', () => {
  const navigate = vi.fn<Navigate>();
  const data = { subtype: 'form', requestId: 'wounds' };
  const [notice] = bellItems([{ _id: 'n', type: 'administrative', data }], []);
  openNotified(notice!, { formBuilder: {} }, navigate);
  // Only requestId is fixed here; further fields in the options do not fail the test.
  expect(navigate).toHaveBeenCalledWith('formBuilder', expect.objectContaining({ requestId: 'wounds' }));
});

// Unlike the referral without a department above, these notices name one, so the workspace opens
// with options. The subtype access picks the tab of that name, and an empty subtype gives followup
// for both types.
test.each([
  ['referral', '', 'followup'],
  ['department', '', 'followup'],
  ['department', 'access', 'access'],
])('a notice of a department (%s, %s) opens it on its tab "%s"', (type, subtype, tab) => {
  const navigate = vi.fn<Navigate>();
  const [notice] = bellItems([{ _id: 'n', type, data: { departmentId: 'dental', subtype } }], []);
  openNotified(notice!, { departmentWorkspace: {} }, navigate);
  expect(navigate).toHaveBeenCalledWith('departmentWorkspace', { departmentId: 'dental', tab });
});
