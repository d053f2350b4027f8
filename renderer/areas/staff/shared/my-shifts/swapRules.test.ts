/*
 * Checks how swaps are sorted into asked, to answer and agreed, from a person's identifiers and
 * the time.
 */
import { expect, test } from 'vitest';
import { ownIdentifiers, sortSwaps } from './swapRules';

test('own requests are known by the staff record, though the session names the account', () => {
  // Gives both "account" and "record"; without the shift, the first swap would count as somebody
  // else's.
  const own = ownIdentifiers({ _id: 'account' }, [{ assignedNurseId: 'record' }]);
  const swap = (requesterId: string, status = 'pending_counterparty', shiftStart = '2026-03-11T06:00') => ({
    requesterId,
    counterpartyId: requesterId === 'record' ? 'other' : 'record',
    status,
    requesterSlot: { shiftStart },
  });
  const swaps = [swap('record'), swap('other'), swap('other', 'pending_approval')];
  // Began at 06:00, two hours before the moment passed in, so no list holds it.
  const begun = swap('other', 'pending_counterparty', '2026-03-10T06:00');
  expect(sortSwaps([...swaps, begun], own, new Date('2026-03-10T08:00'))).toEqual({
    asked: [swaps[0]],
    toAnswer: [swaps[1]],
    agreed: [swaps[2]],
  });
});
