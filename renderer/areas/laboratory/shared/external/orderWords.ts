import { vocabulary } from '#ui/badges/vocabulary';

/** How far an order and each of its investigations are, as the patient's record says it. */
export const EXTERNAL_ORDER_STATUSES = vocabulary({
  ordered: ['Ordered', 'neutral'],
  sent: ['Sent'],
  shipped: ['Specimen Shipped', 'info'],
  collected: ['Collected', 'info'],
  in_progress: ['In Progress'],
  resulted: ['Resulted'],
  cancelled: ['Cancelled'],
});

/** The same in the list that follows all orders, which knows more of what can go wrong. */
export const ORDER_TRACKING_STATUSES = vocabulary({
  ordered: ['Ordered', 'info'],
  pending_acceptance: ['Pending Acceptance', 'warning'],
  rejected: ['Rejected'],
  in_progress: ['In Progress'],
  resulted: ['Resulted'],
  cancelled: ['Cancelled'],
  no_show: ['No Show'],
});

/** A status of either list; without any, an order is only ordered. */
export function orderStatusOf(status: string | undefined): { label: string; color: string } {
  const code = status || 'ordered';
  if (code === 'failed') return { label: 'Not sent', color: 'critical' };
  const words = EXTERNAL_ORDER_STATUSES.has(code) ? EXTERNAL_ORDER_STATUSES : ORDER_TRACKING_STATUSES;
  return { label: words.label(code).replace('_', ' '), color: words.color(code) };
}

/** An order that waits for a provider who has never heard of it. */
export const isNotSent = ({
  status,
  deliveryStatus,
}: {
  status?: string;
  deliveryStatus?: string;
}): boolean => deliveryStatus === 'failed' && (!status || status === 'ordered');
export const NOT_SENT = 'Not sent: the provider did not answer';

/** Whoever ordered it has to read it back. */
export const isCriticalFlag = (flag: unknown): boolean => flag === 'HH' || flag === 'LL';

/** How a value stands to its usual range. */
export const RESULT_FLAGS = vocabulary({
  N: ['NORMAL'],
  L: ['LOW', 'info'],
  H: ['HIGH', 'warning'],
  A: ['ABNORMAL', 'critical'],
  LL: ['CRITICAL LOW', 'critical'],
  HH: ['CRITICAL HIGH', 'critical'],
});
