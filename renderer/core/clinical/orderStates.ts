import { asText } from '#core/kit/answers';

/** In small letters and one spelling: "In Progress" and "in-progress" are "in_progress". */
export const orderState = (status: unknown): string =>
  asText(status)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

const OUT = 'completed resulted reported dispatched final verified signed delivered';
const HANDED_OUT = 'dispensed administered';
const ENDED =
  'cancelled canceled rejected declined refused revoked discontinued stopped expired entered_in_error';
const OVER = new Set([OUT, HANDED_OUT, ENDED].join(' ').split(' '));

/**
 * Whether somebody still waits for what an order is to bring: a result, a report, a medicine. Accepted, collected or
 * begun, it is waited for all the same, and so is one in a state that nobody knows.
 */
export const isAwaited = (order: { readonly status?: unknown; readonly dispatchedAt?: unknown }): boolean =>
  !order.dispatchedAt && !OVER.has(orderState(order.status));
