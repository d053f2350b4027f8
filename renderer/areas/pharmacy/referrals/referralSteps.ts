/*
 * Defines the actions that a referral row offers, each with its condition, its confirmation, its
 * call to the pharmacy service and its closing message. The direction splits them: pending inbound
 * rows can be accepted, acknowledged or rejected, pending outbound ones resent or recalled. Once a
 * row is no longer pending, none of the conditions holds. `STEP_HINTS` is keyed by label, so a
 * renamed label needs its hint renamed too.
 */
import { statusActionOf } from '#ui/dialogs/statusActions';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyReferralRow } from './referralRows';

const step = statusActionOf<PharmacyReferralRow>();
/**
 * Compares with the normalised status of the row. An outbound order that came without a status
 * reads 'sent', so it doesn't pass here.
 */
const isPending = (direction: string) => (row: PharmacyReferralRow) =>
  row.status === 'pending' && row.direction === direction;

const accept = step({
  label: 'Accept',
  tone: 'main',
  warn: false,
  needsConnection: true,
  when: isPending('inbound'),
  send: row => pharmacyService.acceptReferral(row.id),
  done: row => `Accepted: ${row.medication} for ${row.patientName}. It waits for your review now.`,
});
const acknowledge = step({
  label: 'Acknowledge',
  warn: false,
  // Acknowledging leaves the decision open: a row that is still pending afterwards loses only this
  // step and keeps Accept and Reject.
  when: row => isPending('inbound')(row) && !row.acknowledgedAt,
  send: row => pharmacyService.acknowledgeReferral(row.id),
  done: 'Receipt confirmed',
});
const reject = step({
  label: 'Reject',
  tone: 'critical',
  keep: 'Keep referral',
  warn: row => `${row.facility} is told, and has to find another way for ${row.patientName}.`,
  needsConnection: true,
  when: isPending('inbound'),
  ask: { reason: { kind: 'reason' } },
  // `reason` is the answer to the question of the same name under `ask`; the two names must match.
  send: (row, { reason }) => pharmacyService.rejectReferral(row.id, reason),
  done: 'Referral rejected',
});
const resend = step({
  label: 'Resend',
  warn: false,
  when: isPending('outbound'),
  send: row => pharmacyService.resendReferral(row.id),
  done: row => `${row.facility} was notified again`,
});
const recall = step({
  label: 'Recall',
  tone: 'critical',
  keep: 'Keep referral',
  warn: row => `${row.facility} no longer sees it, and ${row.medication} waits here again.`,
  when: isPending('outbound'),
  send: row => pharmacyService.recallReferral(row.id),
  done: 'Referral withdrawn',
});

/** What a step does, where its word alone may not tell. */
export const STEP_HINTS: Readonly<Record<string, string>> = {
  Acknowledge: 'Confirm receipt — stops the acknowledgement clock without deciding yet',
  Resend: 'Re-notify the receiving pharmacy and restart the acknowledgement clock',
  Recall: 'Withdraw this referral — only possible while it is still pending',
};

/** What can be done with a referral, the usual step first. */
export const REFERRAL_STEPS = [accept, acknowledge, reject, resend, recall];
