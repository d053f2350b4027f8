/*
 * Checks that clock times without an offset are read in the timezone of the stored record, not
 * that of the request header.
 */
import { expect, test } from 'vitest';
import type { Call } from '../kit/routes';
import { lineTime, observedIn } from './formMoments';

test('what was observed at eight on the ward was so for every computer, whatever zone it is set to', () => {
  const call = {
    headers: { 'x-timezone': 'Pacific/Pago_Pago' },
    table: () => ({ get: () => ({ timezone: 'Pacific/Port_Moresby' }), by: () => [] }),
  } as unknown as Call;
  const createdAt = '2027-01-02T23:00:00.000Z';
  // Port Moresby is UTC+10, so 08:00 on the 3rd is 22:00Z on the 2nd; Pago Pago's UTC-11 would
  // give 19:00Z on the 3rd.
  const eight = Date.parse('2027-01-02T22:00:00Z');
  expect(observedIn(call, { _id: 'a', createdAt, observedAt: '2027-01-03T08:00' })).toBe(eight);
  const columns = [{ code: 'at', label: 'Time', type: 'time' }];
  // A bare time takes its day from the last argument: 23:00Z is already 09:00 on the 3rd in Port
  // Moresby.
  expect(lineTime(call, columns, { at: '08:00' }, Date.parse(createdAt))).toBe(eight);
});
