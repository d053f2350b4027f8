/*
 * Maps the codes of billing records to the words that people read, with a colour where one is
 * named. The lists share no state and call nothing but `vocabulary`, so a change to an entry
 * reaches whichever screen uses that list. Codes are the keys and must match the stored values;
 * labels can be reworded freely.
 */
import { vocabulary } from '#ui/badges/vocabulary';

/**
 * Several codes share a label: `partial` and `partially_paid` both read Partially Paid, and
 * `paid`, `fully_paid` and `full_paid` all read Paid. A label therefore cannot be turned back into
 * one code.
 */
export const INVOICE_STATUSES = vocabulary({
  draft: ['Draft'],
  pending: ['Pending'],
  unpaid: ['Unpaid'],
  overdue: ['Overdue'],
  partial: ['Partially Paid'],
  partially_paid: ['Partially Paid'],
  paid: ['Paid'],
  settled: ['Settled'],
  completed: ['Completed'],
  fully_paid: ['Paid'],
  full_paid: ['Paid'],
  on_plan: ['On Plan', 'blue'],
  partially_written_off: ['Partially Written Off', 'urgent'],
  written_off: ['Written Off', 'urgent'],
  refunded: ['Refunded'],
  cancelled: ['Cancelled'],
  superseded: ['Superseded'],
  inactive: ['Inactive'],
  deleted: ['Deleted'],
});

/** Where an invoice was written. */
export const INVOICE_SOURCES = vocabulary({
  hospital: ['Hospital'],
  lis: ['Lab', 'neutral'],
  pharmacy: ['Pharmacy', 'neutral'],
});

/** What a line charges for; prices and charges are sorted by the same codes. */
export const INVOICE_LINE_CATEGORIES = vocabulary({
  consultation: ['Consultation'],
  procedure: ['Procedure'],
  medication: ['Medication'],
  laboratory: ['Laboratory'],
  imaging: ['Imaging'],
  accommodation: ['Accommodation'],
  emergency: ['Emergency'],
  surgery: ['Surgery'],
  supplies: ['Supplies'],
  other: ['Other'],
});
/**
 * The same object under another name, not a copy: a category added for invoice lines appears here
 * and in the fee schedule too.
 */
export const CHARGE_CATEGORIES = INVOICE_LINE_CATEGORIES;
export const FEE_SCHEDULE_CATEGORIES = INVOICE_LINE_CATEGORIES;

/** In the order in which a counter offers them. */
export const PAYMENT_METHODS = vocabulary({
  cash: ['Cash'],
  credit_card: ['Credit Card'],
  debit_card: ['Debit Card'],
  mobile_money: ['Mobile Money'],
  bank_transfer: ['Bank Transfer'],
  check: ['Check'],
});
/**
 * Deposits take the counter's methods as they are. Insurance is missing here because it stands
 * only in the separate list for invoices.
 */
export const DEPOSIT_PAYMENT_METHODS = PAYMENT_METHODS;

/** An invoice may also be sent to an insurer. */
export const INVOICE_PAYMENT_METHODS = vocabulary({
  cash: ['Cash'],
  credit_card: ['Credit Card'],
  debit_card: ['Debit Card'],
  mobile_money: ['Mobile Money'],
  bank_transfer: ['Bank Transfer'],
  check: ['Check'],
  insurance: ['Insurance'],
});

/**
 * A deposit can be used up in steps, so partly applied has its own code and a colour that sets it
 * apart from applied.
 */
export const DEPOSIT_STATUSES = vocabulary({
  collected: ['Collected', 'info'],
  partially_applied: ['Partially Applied', 'urgent'],
  applied: ['Applied'],
  refunded: ['Refunded'],
  voided: ['Voided', 'critical'],
});

export const CHARGE_ENCOUNTER_TYPES = vocabulary({
  outpatient: ['Outpatient'],
  inpatient: ['Inpatient'],
  emergency: ['Emergency'],
});

/**
 * Insurance is a single code here, whereas `PAYER_TYPES` splits it into primary and secondary, so
 * codes of the two lists cannot be exchanged.
 */
export const CHARGE_PAYER_TYPES = vocabulary({
  patient: ['Patient'],
  insurance: ['Insurance'],
  guarantor: ['Guarantor'],
});

export const CREDIT_NOTE_STATUSES = vocabulary({
  draft: ['Draft'],
  pending_approval: ['Pending Approval', 'warning'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  applied: ['Applied'],
});

export const CREDIT_NOTE_REASONS = vocabulary({
  billing_error: ['Billing error'],
  service_not_provided: ['Service not provided'],
  duplicate_charge: ['Charged twice'],
  price_adjustment: ['Price adjustment'],
  returned_item: ['Item returned'],
  other: ['Other'],
});

/**
 * The same steps as for a credit note, but without a draft: the first code listed is already
 * waiting for approval.
 */
export const INVOICE_WRITE_OFF_STATUSES = vocabulary({
  pending_approval: ['Pending Approval', 'warning'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  applied: ['Applied'],
});

/**
 * Some labels say more than their code: `uncollectable` reads as a patient who cannot be reached.
 */
export const INVOICE_WRITE_OFF_REASONS = vocabulary({
  bad_debt: ['Bad debt'],
  financial_hardship: ['Financial hardship'],
  patient_deceased: ['Patient deceased'],
  uncollectable: ['Patient cannot be reached'],
  small_balance: ['Small balance'],
  insurance_denial: ['Denied by the insurer'],
  other: ['Other'],
});

/**
 * `biweekly` is spelled out as every two weeks, since the word alone can also mean twice a week.
 */
export const PLAN_FREQUENCIES = vocabulary({
  weekly: ['Weekly'],
  biweekly: ['Every two weeks'],
  monthly: ['Monthly'],
  quarterly: ['Quarterly'],
});

export const PLAN_STATUSES = vocabulary({
  active: ['Active'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
  defaulted: ['Defaulted', 'critical'],
});

export const INSTALLMENT_STATUSES = vocabulary({
  pending: ['Pending'],
  overdue: ['Overdue'],
  paid: ['Paid'],
  cancelled: ['Cancelled'],
});

export const PACKAGE_CATEGORIES = vocabulary({
  procedure: ['Procedure'],
  maternity: ['Maternity'],
  surgery: ['Surgery'],
  diagnostics: ['Diagnostics'],
  wellness: ['Check-up'],
  other: ['Other'],
});

export const ESTIMATE_STATUSES = vocabulary({
  draft: ['Draft'],
  presented: ['Presented', 'info'],
  converted: ['Converted'],
  expired: ['Expired', 'neutral'],
});

export const PAYER_TYPES = vocabulary({
  primary_insurance: ['Primary insurance'],
  secondary_insurance: ['Secondary insurance'],
  government_scheme: ['Government scheme'],
  employer: ['Employer'],
  guarantor: ['Guarantor'],
  patient: ['Patient'],
});

/**
 * `none` is a real code with its own label, not a missing value. `rejected` reads Denied here,
 * unlike in the lists for credit notes and write-offs.
 */
export const PAYER_CLAIM_STATUSES = vocabulary({
  none: ['Not submitted', 'neutral'],
  submitted: ['Submitted'],
  delayed: ['Delayed', 'warning'],
  approved: ['Approved'],
  partially_approved: ['Partially Approved', 'urgent'],
  rejected: ['Denied', 'urgent'],
  appealed: ['Appealed', 'info'],
  appeal_won: ['Appeal Won', 'good'],
  appeal_lost: ['Appeal Lost', 'urgent'],
});
