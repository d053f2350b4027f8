import { statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';

/** What became of one medicine of a prescription. */
export interface BatchActionResult {
  id: string;
  ok: boolean;
  /** It waits on this device. */
  queued: boolean;
  message: string;
  /** Of the server's refusal. */
  status?: number;
}

export type Decision = 'approve' | 'return';

const WORDS: Record<Decision | 'refill', { done: string; of: string; after: string }> = {
  approve: { done: 'Approved', of: 'approved', after: ' — sent to the dispensing queue.' },
  return: { done: 'Returned', of: 'returned', after: ' to the prescriber.' },
  refill: { done: 'Refilled', of: 'refilled', after: '.' },
};

const NOT_OURS = 'This prescription is not yet assigned to your pharmacy.';

const reasonOf = (error: unknown): string => {
  const text = pharmacyErrorMessage(error, 'please retry');
  return /not assigned/i.test(text) ? NOT_OURS : text;
};

/** Does the same to each order, side by side, and tells what became of each. */
export const decideEach = (
  orderIds: readonly string[],
  decide: (orderId: string) => Promise<unknown>,
): Promise<BatchActionResult[]> =>
  Promise.all(
    orderIds.map(async id => {
      try {
        const answer = await decide(id);
        return { id, ok: true, queued: isRecord(answer) && answer._isLocal === true, message: '' };
      } catch (error) {
        return { id, ok: false, queued: false, message: reasonOf(error), status: statusOf(error) };
      }
    }),
  );

const counted = (count: number) => `${count} ${count === 1 ? 'prescription' : 'prescriptions'}`;

/** What is said after several were decided at once: what is done, and what needs another look. */
export function summariseBatchResults(results: readonly BatchActionResult[], kind: Decision) {
  const { done, of, after } = WORDS[kind];
  const failed = results.filter(each => !each.ok);
  const queued = results.filter(each => each.ok && each.queued).length;
  const sent = results.length - failed.length - queued;
  const reason = failed.find(each => each.message)?.message;
  const notice = [
    failed.length > 0 &&
      `${failed.length} of ${counted(results.length)} could not be ${of}${reason ? `: ${reason}` : '.'}`,
    queued > 0 && `No connection — ${counted(queued)} queued and will be ${of} when you are back online.`,
  ];
  return {
    success: sent > 0 ? `${done} ${counted(sent)}${after}` : '',
    notice: notice.filter(Boolean).join(' '),
  };
}

/** One prescription may stand for several medicines: what was not decided is told by name. */
export function partialText(
  results: readonly BatchActionResult[],
  kind: keyof typeof WORDS,
  nameOf: (orderId: string) => string,
): string {
  const failed = results.filter(each => !each.ok);
  if (failed.length === 0) return '';
  const { done } = WORDS[kind];
  const names = failed.map(each => nameOf(each.id)).join(', ');
  return `${done} ${results.length - failed.length} of ${results.length} medications on this prescription. ${failed.length} failed — ${names}: ${failed[0]!.message.replace(/\.$/, '')}.`;
}
