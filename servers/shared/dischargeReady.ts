import { isAwaited } from '#core/clinical/orderStates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { criticalVitalsOf } from './criticalVitals';
import { criticalResultsOf } from './laboratoryCriticals';
import { suicideWarnings } from './patientWarnings';

const DAY = 86_400_000;
const LONG_STAY = 6 * DAY;

/**
 * What this stay or visit still waits for. Whoever orders from a list names no visit, and whoever comes up from the
 * emergency department waits for what was ordered there.
 */
export function awaitedOf(call: Call, stay: Encounter & Row) {
  const from = Date.parse(stay.startedAt) - DAY;
  const awaited = (table: string) =>
    call
      .table(table)
      .by('patientId', stay.patientId)
      .filter(order => order.encounterId === stay._id || Date.parse(String(order.createdAt)) >= from)
      .filter(order => isAwaited(order as Fields));
  return {
    labs: awaited('ehr:orders').filter(order => order.kind === 'laboratory').length,
    imaging: awaited('ehr:imaging-requests').length,
  };
}

/** Lists ask several times for each of their patients, and never write in between. */
const answered = new WeakMap<Call, Map<string, string[]>>();

/** What was found and is dangerous: the word of the admission may be days old. */
export function dangersOf(call: Call, patient: Patient & Row): string[] {
  const known = answered.get(call) ?? new Map<string, string[]>();
  answered.set(call, known);
  const found = known.get(patient._id) ?? [
    ...criticalResultsOf(call, patient._id),
    ...criticalVitalsOf(call, patient).map(({ text }) => text),
    ...suicideWarnings(call, patient._id),
  ];
  known.set(patient._id, found);
  return found;
}

/** What the desk and the wards have to do for a patient before they can go. */
export function flagsOf(call: Call, stay: Encounter & Row, patient: Patient & Row) {
  const pendingLabs = awaitedOf(call, stay).labs > 0;
  const isWell = patient.condition === 'stable' && Date.now() - Date.parse(stay.startedAt) > LONG_STAY;
  const isThere = stay.status === 'active' && stay.type === 'IPD';
  const dischargeReady = isThere && isWell && !pendingLabs && dangersOf(call, patient).length === 0;
  return { pendingLabs, dischargeReady, needsAction: pendingLabs || dischargeReady };
}
