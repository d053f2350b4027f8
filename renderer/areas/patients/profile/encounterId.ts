import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import { type EmergencyVisit, emergencyService } from '#areas/emergency/services/emergencyService';
import {
  admissionIdOf,
  inpatientAdmissionsService,
} from '#areas/inpatient/services/inpatientAdmissionsService';
import { ApiError } from '#core/http/ApiError';
import { asText, type Fields, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import {
  type EncounterType,
  namedEncounter,
  outpatientVisitOf,
  type PresentEncounter,
} from '../shared/presentVisit';

/** What is known of a patient when something has to be written on their present encounter. */
export interface EncounterContext {
  patientId: string;
  view: Fields;
  row: Fields;
  encounter: PresentEncounter;
  visits: readonly Fields[];
}

const named = (holder: Fields, ...names: string[]) => firstOf(...names.map(name => asText(holder[name])));

/** Without the server and without a copy, an empty answer says nothing. */
function certain(answer: unknown): unknown {
  if (isRecord(answer) && answer._notCached)
    throw new ApiError('There is no connection to the server.', { isOffline: true });
  return answer;
}

/** The admission, emergency visit or visit of a patient; nothing when there is none. A failed look-up fails. */
export async function resolveEncounterId(
  type: EncounterType | undefined,
  context: EncounterContext,
): Promise<string | undefined> {
  const { patientId, view, row, encounter, visits } = context;
  if (type === 'IPD') {
    const known = firstOf(
      encounter.admissionId,
      named(view, 'admissionId') ?? namedEncounter(view, type),
      named(row, 'admissionId') ?? namedEncounter(row, type),
    );
    if (known || !patientId) return known;
    return firstOf(admissionIdOf(certain(await inpatientAdmissionsService.getAdmissionSummary(patientId))));
  }
  if (type === 'ED') {
    const names = ['emergencyVisitId', 'edVisitId'];
    const known = firstOf(
      encounter.emergencyVisitId,
      named(view, ...names) ?? namedEncounter(view, type),
      named(row, ...names) ?? namedEncounter(row, type),
    );
    if (known || !patientId) return known;
    const list = listOf<EmergencyVisit>(
      certain(await emergencyService.getAll({ patientId, _noMerge: true })),
      'visits',
    );
    return firstOf(idOf(list.find(isOpenEdVisit)));
  }
  const names = ['outpatientVisitId', 'visitId', 'encounterId'];
  return (
    named(view, ...names) ?? named(row, ...names) ?? outpatientVisitOf(visits, [{ patientId }, view, row])
  );
}
