/*
 * Pins down the rules for referrals, and for the tasks of the neighbouring calendar and duties
 * folders, that are easy to break unnoticed: defaults by direction, unknown figures, stock over
 * several medicines, and dates near midnight. Fixed moments are passed in as `now` or the start,
 * so the results don't depend on the day of the run.
 */
import { expect, test } from 'vitest';
import { endOfTask } from '../calendar/calendarTasks';
import { isTaskOverdue, pharmacyTaskOf } from '../duties/taskRules';
import { stockOfAll } from './findPharmacies';
import { daysAgoText, referralFigures, referralRowOf } from './referralRows';

test('a referral without a state waits for an answer here, and for confirmation there', () => {
  // Names both pharmacies but has no status and no order number, so one order exercises the
  // defaults of either direction.
  const order = { id: 'order-000777', referringFacilityName: 'Waterfront', targetPharmacyName: 'Harbour' };
  expect(referralRowOf(order, 'inbound')).toMatchObject({
    status: 'pending',
    facility: 'Waterfront',
    orderNumber: 'ORD-000777',
  });
  expect(referralRowOf(order, 'outbound')).toMatchObject({ status: 'sent', facility: 'Harbour' });
});

test('figures that the server does not tell stay unknown', () => {
  // `received` has no source in either argument and must stay undefined, while `overdue` falls
  // back to 0.
  expect(referralFigures({ referralsSentLast30Days: 4 }, { all: 9, pending: 2 })).toEqual({
    total: 9,
    received: undefined,
    actionRequired: 2,
    sent: 4,
    isSentLately: true,
    overdue: 0,
  });
});

test('a pharmacy that lacks one of the medicines cannot fill the prescription', () => {
  const pharmacy = (id: string, stockStatus: string) => ({
    id,
    stockStatus,
    name: id,
    place: '',
    phone: '',
    quantityOnHand: 9,
    sameNetwork: false,
  });
  // One list per medicine. The second lacks 'c', which therefore counts as unconfirmed, and 'b'
  // takes the worse of its two states.
  const found = [
    [pharmacy('a', 'stocked'), pharmacy('b', 'stocked'), pharmacy('c', 'stocked')],
    [pharmacy('a', 'stocked'), pharmacy('b', 'out_of_stock')],
  ];
  expect(stockOfAll(found).map(each => each.stockStatus)).toEqual(['stocked', 'out_of_stock', 'unconfirmed']);
  // With a single medicine there is nothing to merge, so the rows come back unchanged, quantity
  // included.
  expect(stockOfAll([found[0]!])).toEqual(found[0]);
});

test('days ago go by the calendar', () => {
  const now = new Date('2026-05-10T08:00');
  // The second is under nine hours old yet belongs to the day before; the last is 65 days back,
  // which makes two 30-day months.
  const texts = ['2026-05-10T07:00', '2026-05-09T23:50', '2026-04-20T09:00', '2026-03-06T09:00'];
  expect(texts.map(text => daysAgoText(text, now))).toEqual([
    'Today',
    'Yesterday',
    '20 days ago',
    '2 months ago',
  ]);
});

test('a night duty ends after it began, and one without an end lasts an hour', () => {
  const start = new Date('2026-05-10T22:00');
  // 02:00 lies before the start, so it moves to the next day. Of a full date only the time counts:
  // 23:30 lands on the day of the start. No end, or one equal to the start, gives one hour.
  const ends = ['02:00', '2026-05-11T23:30', undefined, '22:00'].map(end => endOfTask(start, end));
  expect(ends).toEqual(
    ['2026-05-11T02:00', '2026-05-10T23:30', '2026-05-10T23:00', '2026-05-10T23:00'].map(
      text => new Date(text),
    ),
  );
});

test.each([
  [{ dueAt: '2026-05-10T07:59' }, true],
  [{ dueAt: '2026-05-10T08:01' }, false],
  [{ status: 'skipped', dueAt: '2020-01-01' }, false],
  [{ status: 'overdue' }, true],
  [{ dueTime: 'soon' }, false],
])('the task %j is late: %s', (task, isLate) => {
  // Now is 08:00, a minute away from either of the first two due times. A skipped task is not late
  // however old it is, the status 'overdue' suffices without a date, and an unreadable time
  // doesn't make a task late.
  expect(isTaskOverdue(pharmacyTaskOf(task), Date.parse('2026-05-10T08:00'))).toBe(isLate);
});
