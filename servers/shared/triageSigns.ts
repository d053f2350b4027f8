import { signsAtTriage } from '#areas/emergency/services/criticalFindings';
import { isPresentReading } from '#core/clinical/vitalLimits';
import { momentText } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { onTheWall } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import type { EmergencyTriage } from '../sample/triages';
import { awarenessOf } from './awareness';
import { isCalmSince } from './condition';
import { encounterWhereServed } from './patientNow';

/** "Chest pain: since two hours, sweating", as whoever brought them has told it. */
export const toldAtArrival = ({ reasonForVisit, presentingSymptoms }: Encounter & Fields): string =>
  [reasonForVisit, presentingSymptoms].filter(Boolean).join(': ');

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

/** The emergency visit whose triage speaks of now, and the stay that has followed it. */
function visitOfNow(call: Call, patientId: string): Encounter | undefined {
  const stay = encounterWhereServed(call, patientId);
  if (stay?.type !== 'IPD') return stay?.type === 'ED' ? stay : undefined;
  return call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .find(
      ({ edStatus, endedAt }) =>
        edStatus === 'admitted' && Date.parse(String(endedAt)) > Date.parse(stay.startedAt) - HOUR,
    );
}

/** Wards measure nothing of how awake somebody is: a usual blood pressure says nothing against it. */
const isAwakeSince = (call: Call, patientId: string, seenAt: string): boolean =>
  awarenessOf(call, patientId).findLast(({ at }) => at > seenAt)?.isGrave === false;

const NOT_ASKED = { avpu: undefined, gcs: undefined };

interface Signs {
  signs: string[];
  seenAt: string;
}

/** What triage saw in a visit and still holds, though all readings may be normal. */
function signsNow(call: Call, visit: Encounter, stayBegan = visit.startedAt): Signs {
  const triages = call.table<EmergencyTriage>('ehr:emergency-triages').by('emergencyVisitId', visit._id);
  const signsIn = (some: readonly EmergencyTriage[]) => {
    const [triageVitals, triageAssessment] = [newestVitals(some) ?? {}, newestAssessment(some) ?? {}];
    const others = signsAtTriage({
      triageVitals: {},
      triageAssessment: { ...triageAssessment, ...NOT_ASKED },
    });
    return { all: signsAtTriage({ triageVitals, triageAssessment }), others };
  };
  const { all, others } = signsIn(triages);
  if (all.length === 0) return { signs: [], seenAt: '' };
  // Whoever looked again at something else has not seen it then.
  const seen = triages.filter(each => signsIn([each]).all.length > 0).map(({ recordedAt }) => recordedAt);
  const seenAt = seen.sort().at(-1) ?? visit.startedAt;
  const patient = call.table<Patient>('ehr:patients').get(visit.patientId) ?? {};
  const isOver = !isPresentReading(seenAt, stayBegan) || isCalmSince(patient, seenAt, stayBegan);
  return { signs: isOver ? [] : isAwakeSince(call, visit.patientId, seenAt) ? others : all, seenAt };
}

/** For the boards of the emergency department; of a visit that is over, triage tells how it was. */
export const signsOfVisit = (call: Call, visit: Encounter): string[] | undefined =>
  visit.status === 'active' ? signsNow(call, visit).signs : undefined;

/** "Answers to pain only, 01:59", for everybody who has the patient before them. */
export function triageSignsOf(call: Call, patientId: string): { text: string; at: string }[] {
  const visit = visitOfNow(call, patientId);
  if (!visit) return [];
  const { signs, seenAt } = signsNow(call, visit, encounterWhereServed(call, patientId)?.startedAt);
  if (signs.length === 0) return [];
  const seen = momentText(onTheWall(call, new Date(seenAt)), onTheWall(call));
  return [{ text: `${signs.join(', ')}, ${seen}`, at: seenAt }];
}
