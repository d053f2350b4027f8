import { isAwaited } from '#core/clinical/orderStates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { comaDanger } from './awareness';
import { bloodLossDanger } from './bloodLoss';
import {
  type BedsideAlarm,
  criticalVitalsOf,
  earlyWarningOf,
  isOfMinutes,
  newbornDanger,
  scoreAgainstLeaving,
} from './criticalVitals';
import { fetalHeartDanger } from './fetalHeart';
import { criticalResultsOf } from './laboratoryCriticals';
import { malnutritionDanger } from './malnutrition';
import { encounterWhereServed } from './patientNow';
import { newbornWarnings, suicideWarnings } from './patientWarnings';
import { triageSignsOf } from './triageSigns';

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
const answered = new WeakMap<Call, Map<string, string[][]>>();

const isNoted = (result: string): boolean => result.includes(', noted ');

/** The worst first, since lists show one and count the others; what somebody has noted comes after what nobody knows. */
function findDangers(call: Call, patient: Patient & Row): string[][] {
  const results = criticalResultsOf(call, patient._id);
  const vitals = criticalVitalsOf(call, patient);
  const texts = (some: readonly (BedsideAlarm | undefined)[]) => some.flatMap(each => each?.text ?? []);
  return [
    [
      ...triageSignsOf(call, patient._id).map(({ text }) => text),
      ...texts([comaDanger(call, patient)]),
      ...texts(vitals.filter(isOfMinutes)),
      ...texts([bloodLossDanger(call, patient), fetalHeartDanger(call, patient)]),
    ],
    results.filter(each => !isNoted(each)),
    [
      ...texts(vitals.filter(each => !isOfMinutes(each))),
      ...newbornWarnings(call, patient._id),
      ...texts([
        newbornDanger(call, patient),
        earlyWarningOf(call, patient),
        malnutritionDanger(call, patient),
      ]),
    ],
    [...results.filter(isNoted), ...suicideWarnings(call, patient._id)],
  ];
}

function dangersByNearness(call: Call, patient: Patient & Row): string[][] {
  const known = answered.get(call) ?? new Map<string, string[][]>();
  answered.set(call, known);
  const found = known.get(patient._id) ?? findDangers(call, patient);
  known.set(patient._id, found);
  return found;
}

/** What was found and is dangerous: the word of the admission may be days old. */
export const dangersOf = (call: Call, patient: Patient & Row): string[] =>
  dangersByNearness(call, patient).flat();

/**
 * Levels 1 and 2 can't wait, though nothing that was measured says so; the lists of patients mark such rows. The first comes
 * after whoever was found with minutes left, the second after all that was found and nobody has noted.
 */
const URGENT_AT_TRIAGE: Record<string, number> = { level_1: 0.5, level_2: 2.5 };

function urgentAtTriage(call: Call, patientId: string): number | undefined {
  const stay = encounterWhereServed(call, patientId);
  return stay?.type === 'ED' ? URGENT_AT_TRIAGE[String(stay.priority)] : undefined;
}

/**
 * How somebody is: whoever is here and has a danger that nobody has answered, or was sorted among those who can't wait, is
 * critical, whatever was said of them earlier. Lists, their tabs and their counts ask here.
 */
export function conditionNow(call: Call, patient: Patient & Row, isHere: boolean): string {
  const isCritical = () =>
    dangersOf(call, patient).length > 0 || urgentAtTriage(call, patient._id) !== undefined;
  return isHere && !patient.isDeceased && isCritical() ? 'critical' : (patient.condition ?? '');
}

/** The same for a unit's board, which judges its own readings; blood sugar is none of them. */
export function dangersBesideReadings(call: Call, patient: Patient & Row): string[] {
  const readings = criticalVitalsOf(call, patient).flatMap(({ kind, text }) =>
    kind === 'sugar' ? [] : text,
  );
  return dangersOf(call, patient).filter(text => !readings.includes(text));
}

/** Lists of several patients begin with 0, who has minutes left; 1 is nobody in danger. */
export function nearnessOf(call: Call, patient: Patient & Row): number {
  const groups = dangersByNearness(call, patient);
  const found = groups.findIndex(each => each.length > 0);
  const places = [found < 0 ? groups.length : found, urgentAtTriage(call, patient._id) ?? groups.length];
  return Math.min(...places) / groups.length;
}

/** What the desk and the wards have to do for a patient before they can go. */
export function flagsOf(call: Call, stay: Encounter & Row, patient: Patient & Row) {
  const pendingLabs = awaitedOf(call, stay).labs > 0;
  const isWell = patient.condition === 'stable' && Date.now() - Date.parse(stay.startedAt) > LONG_STAY;
  const isThere = stay.status === 'active' && stay.type === 'IPD';
  const dischargeReady =
    isThere &&
    isWell &&
    !pendingLabs &&
    dangersOf(call, patient).length === 0 &&
    !scoreAgainstLeaving(call, patient);
  return { pendingLabs, dischargeReady, needsAction: pendingLabs || dischargeReady };
}
