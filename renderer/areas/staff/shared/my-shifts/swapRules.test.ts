import { expect, test } from 'vitest';
import { ownIdentifiers, sortSwaps } from './swapRules';

test('own requests are known by the staff record, though the session names the account', () => {
  const own = ownIdentifiers({ _id: 'account' }, [{ assignedNurseId: 'record' }]);
  const swap = (requesterId: string, status = 'pending_counterparty') => ({
    requesterId,
    counterpartyId: requesterId === 'record' ? 'other' : 'record',
    status,
  });
  const swaps = [swap('record'), swap('other'), swap('other', 'pending_approval')];
  expect(sortSwaps(swaps, own)).toEqual({ asked: [swaps[0]], toAnswer: [swaps[1]], agreed: [swaps[2]] });
});
