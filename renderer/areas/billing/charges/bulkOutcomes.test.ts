import { expect, test } from 'vitest';
import type { ChargeAccount } from '../services/chargesService';
import { type Outcome, settledOutcome } from './bulkOutcomes';

const account = (encounterId: string) => ({ encounterId }) as ChargeAccount;
const lost: Outcome = { account: account('a'), text: 'No connection', isUnclear: true };

test('an invoice whose answer was lost counts where its account is gone, and is never written by hand unseen', () => {
  expect(settledOutcome(lost, [account('b')])).toMatchObject({ isMade: true });
  expect(settledOutcome(lost, [account('a')])).toBe(lost);
  expect(settledOutcome(lost, undefined).text).toMatch(/^May have been made/);
  const refused: Outcome = { account: account('a'), text: 'No charges' };
  expect(settledOutcome(refused, [])).toBe(refused);
});
