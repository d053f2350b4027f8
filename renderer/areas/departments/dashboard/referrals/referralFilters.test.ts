/*
 * Pins how the chosen period and status combine into the server query, and how the same filters
 * narrow the rows already on the device.
 */
import { expect, test } from 'vitest';
import type { DepartmentReferral } from '../../services/workspace/queue';
import { incomingRows, periodOf, sentQuery } from './referralFilters';

test('a status is looked for among all, not only among those that wait', () => {
  const filters = { period: 'open', status: 'accepted', search: ' ' } as const;
  expect(periodOf(filters)).toBe('all');
  expect(sentQuery(filters)).toEqual({ status: 'accepted' });
  // With the status emptied, the period 'open' holds again. The search of one space is trimmed to
  // nothing, so no q is sent.
  expect(sentQuery({ ...filters, status: '' })).toEqual({ status: 'open' });
  expect(sentQuery({ period: 'week', status: '', search: 'kila' })).toEqual({
    status: 'all',
    range: 'week',
    q: 'kila',
  });
});

test('one that asks a question back is still pending', () => {
  const referral = (status: string) =>
    ({ status, patientName: 'Mary Kila', reason: '' }) as unknown as DepartmentReferral;
  const all = [referral('info_requested'), referral('accepted')];
  expect(incomingRows(all, { period: 'all', status: 'pending', search: 'kila' })).toEqual([all[0]]);
});
