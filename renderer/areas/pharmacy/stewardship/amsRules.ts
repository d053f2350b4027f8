import { asNumber, filledFields } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import type { AmsDecision, AmsReview } from '../services/antimicrobialCalls';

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
