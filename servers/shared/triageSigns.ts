import { signsAtTriage } from '#areas/emergency/services/criticalFindings';
import { momentText } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { onTheWall } from '../kit/wallClock';
import type { EmergencyTriage } from '../sample/triages';
import { presentEncounter } from './patientNow';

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

/**
 * "Answers to pain only, 01:59": what triage saw of somebody who is still in the emergency department. All their readings may be
 * normal.
 */
export function triageSignsOf(call: Call, patientId: string): string[] {
  const visit = presentEncounter(call, patientId);
  if (visit?.type !== 'ED') return [];
  const triages = call.table<EmergencyTriage>('ehr:emergency-triages').by('emergencyVisitId', visit._id);
  const signs = signsAtTriage({
    triageVitals: newestVitals(triages) ?? {},
    triageAssessment: newestAssessment(triages) ?? {},
  });
  if (signs.length === 0) return [];
  const seen = triages.filter(
    ({ triageAssessment, vitals }) => triageAssessment ?? vitals.consciousnessLevel,
  );
  const [seenAt = ''] = seen
    .map(({ recordedAt }) => recordedAt)
    .sort()
    .reverse();
  return [`${signs.join(', ')}, ${momentText(onTheWall(call, new Date(seenAt)), onTheWall(call))}`];
}
