/*
 * Holds the wording and the rules the overseas summary dialog draws from: lookup tables for
 * origin, sections and patient check, and small functions that turn a review into lines of text.
 * Nothing here keeps state or calls a service. A value the tables do not know falls back to the
 * more cautious entry.
 */
import { formatDay } from '#core/kit/dates';
import type { OverseasSummaryItem, OverseasSummaryReview } from '../services/overseasSummariesService';
import { dotted } from '../shared/joinedText';

interface Origin {
  text: string;
  color: string;
}

export const OVERSEAS_SUMMARY_ORIGINS: Readonly<Record<string, Origin>> = {
  velto_verified: { text: 'Velto summary, signature checked', color: 'good' },
  velto_unverified: { text: 'Velto summary, signature not confirmed', color: 'warning' },
  external: { text: 'From another health system, not verified by Velto', color: 'info' },
};
/**
 * A missing or unknown origin reads as external, so the tag does not claim a signature check that
 * was not reported.
 */
export const originOf = (origin: string | undefined): Origin =>
  OVERSEAS_SUMMARY_ORIGINS[origin ?? ''] ?? OVERSEAS_SUMMARY_ORIGINS.external!;

/**
 * The key is also the property of the review that holds the items, and `as const` keeps it literal
 * so that review[key] type-checks. The order here is the order on screen.
 */
export const OVERSEAS_SELECTABLE_SECTIONS = [
  { key: 'allergies', label: 'Allergies', isAlert: true },
  { key: 'problems', label: 'Problems and diagnoses', isAlert: false },
  { key: 'immunizations', label: 'Immunisations', isAlert: false },
] as const;

export const OVERSEAS_READONLY_SECTIONS = [
  {
    key: 'medications',
    label: 'Medicines',
    isAlert: true,
    note: 'Review, then prescribe or continue in the usual way.',
  },
  { key: 'procedures', label: 'Procedures', isAlert: false, note: '' },
  { key: 'results', label: 'Results', isAlert: false, note: '' },
] as const;

const CHECKS: Readonly<Record<string, { text: string; kind: string }>> = {
  match: { text: 'This summary is for this patient.', kind: 'ok' },
  check: { text: 'Check this summary is for this patient.', kind: 'warn' },
  mismatch: {
    text: 'This summary does not look like it is for this patient. Nothing can be added from it.',
    kind: 'blocked',
  },
};

/** An unknown verdict is one that a person has to check. */
export const patientCheckOf = ({ patientCheck }: OverseasSummaryReview) =>
  CHECKS[patientCheck?.status ?? ''] ?? CHECKS.check!;

/** Whether anything may be added: only what is known to be this patient's, or what a person says is. */
export function isAddingBlocked({ patientCheck }: OverseasSummaryReview, isConfirmed: boolean): boolean {
  // With 'match' the result is false whatever was confirmed, and with 'mismatch' it is true even
  // after confirmation. 'check', an unknown verdict or none at all blocks until isConfirmed is
  // true.
  const status = patientCheck?.status;
  return status === 'mismatch' || (status !== 'match' && !isConfirmed);
}

const day = (value: string | undefined) => (value ? formatDay(value, 'short') : '');

/**
 * Names the first author only, even when the document lists several.
 */
export const documentLine = ({ document = {} }: OverseasSummaryReview): string =>
  dotted(document.custodian, document.authors?.[0], day(document.date), document.number);

export function documentPatientLine({ documentPatient = {} }: OverseasSummaryReview): string {
  const { name, birthDate, identifiers = [] } = documentPatient;
  // Identifiers without a value are dropped before joining, so they leave no stray commas.
  const numbers = identifiers.map(each => each.value).filter(Boolean);
  // Each part brings its own leading comma, so one that is missing takes its comma with it.
  // Without a name or birth date but with identifiers A1 and B2 this gives "Document: no name, A1,
  // B2".
  return [
    'Document: ',
    name || 'no name',
    birthDate && `, born ${day(birthDate)}`,
    numbers.length > 0 && `, ${numbers.join(', ')}`,
  ]
    .filter(Boolean)
    .join('');
}

export const itemLine = ({ status, date, detail, inRecord }: OverseasSummaryItem): string =>
  dotted(status, day(date), detail, inRecord === true && 'Already in the record');

export const readOnlyLine = ({ status, date, detail }: OverseasSummaryItem): string =>
  dotted(detail, status, day(date));

/**
 * With 2 added and 1 skipped: "2 added to the record, 1 skipped (already recorded or no date)."
 * and then the closing sentence. With 0 skipped that clause is left out.
 */
export function addedText(added: number, skipped: number): string {
  const left = skipped > 0 ? `, ${skipped} skipped (already recorded or no date)` : '';
  return `${added} added to the record${left}. Each is marked as from the overseas summary.`;
}
