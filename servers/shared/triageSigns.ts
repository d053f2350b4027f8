import { signsAtTriage } from '#areas/emergency/services/criticalFindings';
import { momentText } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { onTheWall } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import type { EmergencyTriage } from '../sample/triages';
import { presentEncounter, readingsOf } from './patientNow';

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

const HOUR = 3_600_000;

/** The emergency visit whose triage speaks of now: a ward relies on it until somebody there has looked at the patient. */
function visitOfNow(call: Call, patientId: string): Encounter | undefined {
  const stay = presentEncounter(call, patientId);
  if (stay?.type !== 'IPD') return stay?.type === 'ED' ? stay : undefined;
  const came = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .find(
      ({ edStatus, endedAt }) =>
        edStatus === 'admitted' && Date.parse(String(endedAt)) > Date.parse(stay.startedAt) - HOUR,
    );
  const isSeen = () => readingsOf(call, patientId).some(({ recordedAt }) => recordedAt > stay.startedAt);
  return came && !isSeen() ? came : undefined;
}

/** "Answers to pain only, 01:59": what triage saw, though all readings may be normal. */
export function triageSignsOf(call: Call, patientId: string): string[] {
  const visit = visitOfNow(call, patientId);
  if (!visit) return [];
  const triages = call.table<EmergencyTriage>('ehr:emergency-triages').by('emergencyVisitId', visit._id);
  const signsIn = (some: readonly EmergencyTriage[]) =>
    signsAtTriage({
      triageVitals: newestVitals(some) ?? {},
      triageAssessment: newestAssessment(some) ?? {},
    });
  const signs = signsIn(triages);
  if (signs.length === 0) return [];
  // Whoever looked again at something else has not seen it then.
  const seen = triages.filter(each => signsIn([each]).length > 0).map(({ recordedAt }) => recordedAt);
  const seenAt = new Date(seen.sort().at(-1) ?? visit.startedAt);
  return [`${signs.join(', ')}, ${momentText(onTheWall(call, seenAt), onTheWall(call))}`];
}
