/*
 * Reads claim batches and remittances from the server's records and words what is wrong with the
 * claim forms. The readers accept several names for a field and fill gaps with a dash, a draft
 * status or undefined, so that views needn't test the raw record. The checks return a text for the
 * user, and an empty text means there is nothing to object to.
 */
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { vocabulary } from '#ui/badges/vocabulary';
import { pharmacyErrorCode } from '../services/pharmacyErrors';

/** Where a batch of claims, or the money that came for it, stands. */
export const CLAIM_STATUSES = vocabulary({
  draft: ['Draft'],
  submitted: ['Submitted'],
  adjudicated: ['Adjudicated', 'good'],
  acknowledged: ['Acknowledged'],
  rejected: ['Rejected'],
  posted: ['Posted', 'good'],
  partial: ['Partial'],
});

/**
 * Without a given number, the first eight characters of the id serve: "a1b2c3d4e5" shows as
 * "a1b2c3d4".
 */
const numberOf = (row: Fields, ...given: unknown[]) =>
  asText(firstOf(...given)) || idOf(row).slice(0, 8) || '—';

export interface ClaimBatch {
  id: string;
  number: string;
  payer: string;
  /**
   * Undefined when the server sent neither a count nor a list of claims, which is different from
   * 0, an empty list.
   */
  claimCount?: number;
  totalAmount?: number;
  /**
   * In lower case to fit the codes of CLAIM_STATUSES, but not limited to them: an unknown word is
   * passed on.
   */
  status: string;
  createdAt: string;
  notes: string;
  claims: { id: string; invoice: string; patient: string; amount?: number }[];
}

export function claimBatchOf(row: Fields): ClaimBatch {
  const scheme = isRecord(row.payerScheme) ? row.payerScheme : {};
  const claims = recordsIn(row.claims);
  return {
    id: asText(firstOf(row.id, row._id)),
    number: numberOf(row, row.batchNumber, row.referenceNumber),
    payer: asText(firstOf(row.payerName, row.schemeName, scheme.name)) || '—',
    claimCount: asNumber(row.claimCount) ?? (Array.isArray(row.claims) ? claims.length : undefined),
    totalAmount: asNumber(row.totalAmount),
    status: asText(row.status).toLowerCase() || 'draft',
    createdAt: asText(row.createdAt),
    notes: asText(row.notes),
    claims: claims.map((claim, at) => ({
      id: idOf(claim) || String(at),
      invoice: asText(firstOf(claim.invoiceNumber, claim.claimNumber)),
      patient: asText(claim.patientName),
      amount: asNumber(firstOf(claim.amount, claim.coveredAmount)),
    })),
  };
}

export interface Remittance {
  id: string;
  reference: string;
  batch: string;
  /**
   * Left undefined when the server names no amount, so that it isn't mistaken for 0.
   */
  amount?: number;
  status: string;
  createdAt: string;
  notes: string;
}

export const remittanceOf = (row: Fields): Remittance => ({
  id: asText(firstOf(row.id, row._id)),
  reference: numberOf(row, row.referenceNumber),
  batch:
    asText(firstOf(row.batchNumber, isRecord(row.claimBatch) ? row.claimBatch.batchNumber : undefined)) ||
    '—',
  amount: asNumber(row.amount),
  status: asText(row.status).toLowerCase() || 'draft',
  createdAt: asText(row.createdAt),
  notes: asText(row.notes),
});

export interface SchemeForm {
  name: string;
  code: string;
  coverage: string | number;
}

export function schemeProblem({ name, code, coverage }: SchemeForm): string {
  if (!name.trim() || !code.trim()) return 'Enter the scheme name and code.';
  const percent = asNumber(coverage);
  // Coverage is optional, so blank is fine, and both limits count: 0 and 100 pass, 101 does not.
  // The value is turned into text first because the field may hold a number.
  const isFine = String(coverage).trim() === '' || (percent !== undefined && percent >= 0 && percent <= 100);
  return isFine ? '' : 'Coverage must be between 0 and 100 %.';
}

export const batchProblem = (error: unknown): string => {
  if (pharmacyErrorCode(error) === 'DUPLICATE') return 'A batch for this scheme already exists.';
  // The empty fallback shows whether there is a reason at all; without one the sentence simply
  // ends in a full stop.
  const reason = apiErrorMessage(error, '');
  return `Failed to create batch${reason ? `: ${reason}` : '.'}`;
};

/** Nothing entered is no amount; something that is no amount is a mistake to be shown. */
export const remittanceProblem = (amount: unknown): string =>
  amount === '' || amount === undefined || (asNumber(amount) ?? -1) >= 0
    ? ''
    : 'Enter the amount in figures.';
