/*
 * Gives words, tones and short tags to the codes that come with exchanged orders and results.
 * Codes outside the lists still get an answer: knownOr swaps in the code its caller names, and
 * eventTone falls back to a warning.
 */
import { vocabulary } from '#ui/badges/vocabulary';

export const OUTBOUND_MESSAGE_STATUSES = vocabulary({
  pending: ['Pending'],
  sent: ['Sent'],
  failed: ['Failed'],
});
export const RECONCILIATION_STATUSES = vocabulary({
  pending: ['Needs Review', 'warning'],
  resolved: ['Resolved'],
  rejected: ['Rejected'],
});
export const RECONCILIATION_REASONS = vocabulary({
  unmatched_order: ['Unknown order number'],
  patient_mismatch: ['Patient ID mismatch'],
  unmatched_items: ['Unmatched test(s)'],
});

/** A state that nobody knows yet still has to be looked at. */
export const knownOr = <Code extends string>(
  words: { has: (code: unknown) => code is Code },
  code: unknown,
  otherwise: Code,
): Code => (words.has(code) ? code : otherwise);

const BAD = ['failed', 'critical', 'invoice_failed', 'reconciliation'];
const GOOD = ['resulted', 'invoiced', 'critical_ack'];
/**
 * An empty or unlisted status, such as 'sent', passes both lists and ends as 'warning'.
 */
export const eventTone = (status = ''): string =>
  BAD.includes(status) ? 'critical' : GOOD.includes(status) ? 'good' : 'warning';

export const domainTag = (domain: string | undefined): string =>
  domain ? (domain === 'imaging' ? 'IMG' : 'LAB') : '—';
