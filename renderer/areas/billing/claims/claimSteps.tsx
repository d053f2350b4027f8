import { formatMoney } from '#core/display/money';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { type InvoicePayer, invoicePayersService } from '../services/invoicePayersService';
import { type ClaimAction, claimActions } from './claimRules';

const step = statusActionOf<InvoicePayer>();
const common = {
  warn: false,
  needsConnection: true,
  done: 'Claim updated.',
  failed: 'Action failed.',
} as const;

const approval = (label: string, hint: string, send: typeof invoicePayersService.approvePayerClaim) =>
  step({
    ...common,
    label,
    ask: payer => ({
      approvedAmount: {
        kind: 'number',
        isMoney: true,
        label: 'Approved amount',
        first: payer.coverageAmount || undefined,
        min: 0,
        missing: 'Enter the approved amount.',
        hint: [
          `Agreed cover ${formatMoney(payer.coverageAmount)}`,
          payer.approvedAmount !== undefined && ` · already settled ${formatMoney(payer.approvedAmount)}`,
          hint,
        ]
          .filter(Boolean)
          .join(''),
      },
      deniedAmount: {
        kind: 'number',
        isMoney: true,
        label: 'Denied amount (optional)',
        required: false,
        min: 0,
      },
    }),
    submit: 'Confirm',
    send: (payer, { approvedAmount, deniedAmount }) =>
      send(payer.id, {
        approvedAmount: Number(approvedAmount),
        ...(deniedAmount !== undefined && { deniedAmount: Number(deniedAmount) }),
      }),
  });

const PAYER_CLAIM_ACTIONS: Readonly<Record<ClaimAction, StatusAction<InvoicePayer>>> = {
  submit: step({
    ...common,
    label: 'Submit claim',
    tone: 'main',
    ask: {
      claimId: {
        kind: 'text',
        label: 'Insurer claim / reference number',
        missing: 'Enter the insurer claim / reference number.',
      },
      expectedPaymentDate: { kind: 'date', label: 'Payment expected on', required: false, max: '' },
    },
    submit: 'Confirm',
    send: (payer, { claimId, expectedPaymentDate }) =>
      invoicePayersService.submitPayerClaim(payer.id, {
        claimId,
        ...(expectedPaymentDate && { expectedPaymentDate }),
      }),
  }),
  approve: approval(
    'Approved in full',
    ' — enter what the insurer is paying in full.',
    invoicePayersService.approvePayerClaim,
  ),
  partial: approval(
    'Approved in part',
    ' — enter the part approved; the rest becomes the patient’s.',
    invoicePayersService.partiallyApprovePayerClaim,
  ),
  reject: step({
    ...common,
    label: 'Denied',
    tone: 'critical',
    ask: {
      denialReason: { kind: 'reason', label: 'Denial reason', missing: 'Enter the denial reason.' },
      denialReasonCode: { kind: 'text', label: 'Denial code (e.g. CO-4)', required: false },
    },
    submit: 'Confirm',
    send: (payer, { denialReason, denialReasonCode }) =>
      invoicePayersService.denyPayerClaim(payer.id, {
        denialReason,
        ...(denialReasonCode && { denialReasonCode }),
      }),
  }),
  appeal: step({
    ...common,
    label: 'Appeal',
    ask: {
      appealNotes: { kind: 'reason', label: 'Grounds for appeal', missing: 'Enter the grounds for appeal.' },
    },
    submit: 'Confirm',
    send: (payer, { appealNotes }) => invoicePayersService.appealPayerClaim(payer.id, { appealNotes }),
  }),
  resolve: step({
    ...common,
    label: 'Appeal decided',
    ask: {
      outcome: {
        kind: 'choice',
        label: 'Outcome',
        first: 'won',
        options: [
          { value: 'won', label: 'Appeal won (insurer will pay)' },
          { value: 'lost', label: 'Appeal lost (patient / write-off)' },
        ],
      },
    },
    submit: 'Confirm',
    send: (payer, { outcome }) => invoicePayersService.resolvePayerAppeal(payer.id, { outcome }),
  }),
  delayed: step({
    ...common,
    label: 'Mark delayed',
    warn: () => 'Flag this claim as overdue from the insurer?',
    submit: 'Confirm',
    send: payer => invoicePayersService.markPayerClaimDelayed(payer.id, {}),
  }),
};

export const claimSteps = (payer: InvoicePayer): readonly StatusAction<InvoicePayer>[] =>
  claimActions(payer).map(action => PAYER_CLAIM_ACTIONS[action]);
