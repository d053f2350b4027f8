import { number, type RecordBy, recordReader } from '#core/kit/records';
import { billing } from './billingCalls';

/** What a patient owes, by the place that asks for it; a sum that the server did not tell is missing. */
const owedOf = recordReader('owed', {
  hospital: number('hospital'),
  pharmacy: number('pharmacy'),
  laboratory: number('laboratory'),
  /** Done, and on no invoice yet. */
  notBilled: number('notBilled'),
  /** Paid in advance, and not used yet. */
  deposits: number('deposits'),
  total: number('total'),
});
export type AmountOwed = RecordBy<typeof owedOf>;

/** Over the registers of hospital, pharmacy and laboratory, which know nothing of each other. */
export const amountOwed = async (patientId: string, signal?: AbortSignal): Promise<AmountOwed> =>
  owedOf.one(await billing.read('amountOwed', [patientId], {}, signal));
