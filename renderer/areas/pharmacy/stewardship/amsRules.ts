import { counted } from '#core/display/counts';
import { asNumber, filledFields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type { AmsDecision, AmsRequest, AmsReview } from '../services/antimicrobialCalls';

export const AMS_STATUSES = vocabulary({
  pending: ['Pending'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  expired: ['Expired'],
  cancelled: ['Cancelled'],
});

export const AMS_REVIEW_OUTCOMES = [
  { value: 'continue', label: 'Continue' },
  { value: 'de_escalate', label: 'De-escalate' },
  { value: 'stop', label: 'Stop' },
  { value: 'escalate', label: 'Escalate' },
] as const;

interface ApprovalAnswers {
  days?: number;
  hours?: number;
  ddd?: number;
  notes: string;
}

export const approvalOf = ({ days, hours, ddd, notes }: ApprovalAnswers): AmsDecision =>
  filledFields({
    approve: true,
    approvedDurationDays: asNumber(days),
    reviewInHours: asNumber(hours),
    dddTotal: asNumber(ddd),
    decisionNotes: notes,
  });

export const rejectionOf = (notes: string): AmsDecision =>
  filledFields({ approve: false, decisionNotes: notes });

/** Only a course that goes on can be made longer. */
export const reviewOf = (outcome: string, days: number | undefined, notes: string): AmsReview =>
  filledFields({ outcome, extendDays: outcome === 'continue' ? asNumber(days) : undefined, notes });

/** "Joseph Mek, 2 Jan 2027, 17:05: Continue, 3 days longer. Still febrile" */
export function reviewedText({ outcome, extendDays, notes, by, at }: AmsRequest['reviews'][number]): string {
  const word = AMS_REVIEW_OUTCOMES.find(({ value }) => value === outcome)?.label ?? outcome;
  const decided = extendDays ? `${word}, ${counted(extendDays, 'day')} longer` : word;
  const who = [by, formatDateTime(at, 'short', '')].filter(Boolean).join(', ');
  return [who, [decided, notes].filter(Boolean).join('. ')].filter(Boolean).join(': ');
}
