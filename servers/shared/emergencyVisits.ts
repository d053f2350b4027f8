import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { EmergencyTriage } from '../sample/triages';
import { wasOperatedSince } from './whereNow';

/** The emergency department has words of its own for how far a visit is. */
export const statusOf = (visit: Encounter): string =>
  String(visit.edStatus ?? (visit.status === 'active' ? 'treatment_in_progress' : 'discharged'));

/** Whoever lies in theatre, or came from there, needs no triage. */
export const statusNow = (call: Call, visit: Encounter): string => {
  const status = statusOf(visit);
  const waits = status === 'arrived' || status === 'triaged';
  return waits && wasOperatedSince(call, visit.patientId, visit.startedAt) ? 'treatment_in_progress' : status;
};

export const numberOf = (visit: { _id: string }): string => `ED-${visit._id.slice(0, 6).toUpperCase()}`;

/** What was seen last; a temperature that somebody takes in between sees nothing. */
export const newestAssessment = (triages: readonly EmergencyTriage[]): Fields | undefined =>
  triages
    .toSorted((a, b) => b.recordedAt.localeCompare(a.recordedAt))
    .find(({ triageAssessment }) => triageAssessment)?.triageAssessment;

/** The newest of each thing measured: whoever looks again and measures one thing alone says nothing of the others. */
export const newestVitals = (triages: readonly EmergencyTriage[]): Fields | undefined =>
  triages.length === 0
    ? undefined
    : Object.assign(
        {},
        ...triages.toSorted((a, b) => a.recordedAt.localeCompare(b.recordedAt)).map(({ vitals }) => vitals),
      );
