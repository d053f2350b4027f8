/*
 * Turns history entries into groups and into finished words, so that the view only has to place
 * them. Nothing is loaded or changed here. Entries may lack whole parts or hold null, so each part
 * is given an empty stand-by before it is read, and lines are joined only from the pieces that
 * exist.
 */
import { statusOf } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import type { TriageHistoryEntry } from '../services/emergencyService';
import { TRIAGE_CATEGORIES, type TriageCategory } from '../services/triageCategories';

export const isFailureStatus = (error: unknown, status: number): boolean => statusOf(error) === status;

/**
 * The key is the visit's id as text; entries without one share whatever `asText` gives for a
 * missing id.
 */
export interface TriageGroup {
  key: string;
  entries: TriageHistoryEntry[];
}

/** By visit, in the order in which the visits first appear. */
export function groupsOf(entries: readonly TriageHistoryEntry[]): TriageGroup[] {
  // A Map keeps the order of first insertion, and setting a known key again doesn't move it.
  // Entries of v1, v2, v1 become v1 with two and v2 with one.
  const groups = new Map<string, TriageHistoryEntry[]>();
  for (const entry of entries) {
    const key = asText(entry.emergencyVisitId);
    groups.set(key, [...(groups.get(key) ?? []), entry]);
  }
  return [...groups].map(([key, own]) => ({ key, entries: own }));
}

export function visitTitle({ visit }: TriageHistoryEntry): string {
  // Without a visit on the entry all three are undefined, and the title is just "ED visit".
  const { visitNumber, arrivalDate, status } = visit ?? {};
  return [
    ['ED visit', visitNumber].filter(Boolean).join(' '),
    arrivalDate && `Arrived ${formatDateTime(arrivalDate)}`,
    status && inCapitals(status),
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * Not a test for truth: a pain score or MEWS of 0 is a finding and has to be shown.
 */
const isThere = (value: unknown) => value !== undefined && value !== null && value !== '';

/** A triage in words: nothing stands there that nobody entered. */
export function triageFacts(entry: TriageHistoryEntry) {
  const { priority, mewsScore, recordedBy } = entry;
  // Servers send null for what nobody entered.
  const vitals = entry.vitals ?? {};
  // A default in the destructuring would catch only undefined, hence `??`.
  const found = entry.triageAssessment ?? {};
  const { gcs, avpu, capillaryRefill } = found;
  const clinicalSigns = found.clinicalSigns ?? {};
  const { bloodPressureSystolic: upper, bloodPressureDiastolic: lower } = vitals;
  // The text is built before the test, so "HR undefined" does come about for a moment, but is
  // dropped with the empty list.
  const chip = (value: unknown, text: string) => (isThere(value) ? [text] : []);
  // Holds the place of a missing half: an upper pressure of 90 alone reads "BP 90/—".
  const part = (value?: number) => value ?? '—';
  const code = asText(found.triageCategory);
  // A category that isn't in the table is shown by its bare code. `hasOwn` keeps inherited names
  // such as "toString" from counting as one. The coma scale's total shows a dash while parts are
  // missing.
  return {
    time: entry.recordedAt ? formatDateTime(entry.recordedAt) : 'Time not recorded',
    category: Object.hasOwn(TRIAGE_CATEGORIES, code) ? TRIAGE_CATEGORIES[code as TriageCategory].label : code,
    chips: [
      ...chip(upper ?? lower, `BP ${part(upper)}/${part(lower)}`),
      ...chip(vitals.heartRate, `HR ${vitals.heartRate}`),
      ...chip(vitals.respiratoryRate, `RR ${vitals.respiratoryRate}`),
      ...chip(vitals.oxygenSaturation, `SpO2 ${vitals.oxygenSaturation}%`),
      ...chip(vitals.temperature, `Temp ${vitals.temperature}°C`),
      ...chip(vitals.painScore, `Pain ${vitals.painScore}/10`),
      ...chip(found.weight, `Weight ${found.weight} kg`),
    ],
    consciousness: [
      gcs &&
        `GCS ${part(gcs.total || undefined)} (E${part(gcs.eye)} V${part(gcs.verbal)} M${part(gcs.motor)})`,
      avpu && `AVPU: ${inCapitals(avpu)}`,
      isThere(capillaryRefill) && `Cap Refill: ${capillaryRefill}s`,
    ]
      .filter(Boolean)
      .join(' · '),
    signs: [clinicalSigns.airwayBreathing, clinicalSigns.circulatory, clinicalSigns.disability].flatMap(
      list => list ?? [],
    ),
    complaint: found.presentingComplaint,
    actions: found.cat3Actions?.length ? `Actions: ${found.cat3Actions.join(', ')}` : '',
    notes: entry.notes ? `Notes: ${entry.notes}` : '',
    foot: [
      `Priority: ${inCapitals(priority) || 'Not set'}`,
      isThere(mewsScore) && `MEWS: ${mewsScore}`,
      recordedBy?.name && `By ${recordedBy.name}`,
    ]
      .filter(Boolean)
      .join(' · '),
  };
}
