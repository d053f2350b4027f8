import { asNumber, asText, expectRecord } from '#core/kit/answers';
import { type DateValue, dateOnly } from '#core/kit/dates';
import type { PatientIdentityPair, PatientSide } from '../services/patientIdentityPair';
import { formatSurveillanceDate } from '../shared/surveillanceDates';

/** "03 Nov 2026"; for days such as that of a birth, which are the same day in every time zone. */
export const formatMpiDate = (value: DateValue): string =>
  value ? formatSurveillanceDate(dateOnly(value) || value, 'short') : '—';

/** What two values are compared by; inner spaces, accents and leading zeros all count. */
export const normaliseMpiValue = (value: unknown): string => asText(value).trim().toLowerCase();

/** What the review compares, in its order; `text` is shown, and empty where a record lacks it. */
const COMPARED: readonly [label: string, text: (side: PatientSide) => string][] = [
  ['Full Name', side => side.name],
  ['Date of Birth', side => side.dateOfBirth && formatMpiDate(side.dateOfBirth)],
  ['Gender', side => side.gender],
  ['NHI / Patient ID', side => side.identifier],
  ['Phone', side => side.phone],
  ['Village / Address', side => side.village],
  ['Facility', side => side.facility],
  ['Source System', side => side.source],
];

const keyOf = (label: string) => label.toLowerCase().replace(/\s+/g, '_');

export interface ComparedField {
  label: string;
  a: string;
  b: string;
  /** The index took them for equal, or they are. */
  matched: boolean;
  /** They read the same, whoever compared them. */
  same: boolean;
}

export function comparedFields({ patientA, patientB, matchedFields }: PatientIdentityPair): ComparedField[] {
  return COMPARED.map(([label, text]) => {
    const [a, b] = [text(patientA), text(patientB)];
    const same = normaliseMpiValue(a) !== '' && normaliseMpiValue(a) === normaliseMpiValue(b);
    const counted = matchedFields.includes(label) || matchedFields.includes(keyOf(label));
    return { label, a, b, same, matched: same || counted };
  });
}

/** What the index calls a field, in the words of the comparison. */
export const matchedFieldLabel = (name: string): string =>
  COMPARED.find(([label]) => keyOf(label) === name)?.[0] ?? name;

/** How a side is called: by its name, else by its number. */
export const sideName = ({ name, recordId }: PatientSide): string =>
  name || (recordId ? `ID: ${recordId}` : '—');

export type ConfidenceTier = 'high' | 'medium' | 'low' | 'unknown';

export function confidenceTier(score: number | undefined): ConfidenceTier {
  if (score === undefined) return 'unknown';
  return score >= 85 ? 'high' : score >= 65 ? 'medium' : 'low';
}

export const MPI_COUNTS = [
  ['pending', 'Pending Review', 'warning', ['pending', 'pendingCount']],
  ['autoMatched', 'Auto-Matched', undefined, ['autoMatched', 'auto_matched', 'autoMatchedToday']],
  ['resolved', 'Resolved Today', undefined, ['resolved', 'resolvedToday']],
  ['deferred', 'Deferred', undefined, ['deferred', 'deferredCount']],
] as const;
export type MpiCounts = Record<(typeof MPI_COUNTS)[number][0], number>;

/** The counts of the queue; what the server leaves out of an answer is none. */
export function mpiCountsOf(answer: unknown): MpiCounts {
  const counts = expectRecord(answer);
  return Object.fromEntries(
    MPI_COUNTS.map(([name, , , names]) => [
      name,
      names.map(each => asNumber(counts[each])).find(each => each !== undefined) ?? 0,
    ]),
  ) as MpiCounts;
}
