import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Reading } from '../sample/care';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { comaDanger } from './awareness';
import { leaveBed } from './beds';
import { bloodLossDanger } from './bloodLoss';
import { tellBloodBank } from './bloodUnits';
import { criticalVitalsOf, earlyWarningOf } from './criticalVitals';
import { fetalHeartDanger } from './fetalHeart';
import { endTasks } from './followPatient';
import { criticalResultsOf } from './laboratoryCriticals';
import { isTold } from './patientWarnings';
import { inUsualUnit, latestOf, readingsOf, readingsOfStay } from './readings';
import { stayNumber } from './registerNumbers';
import { tellOfLeaving } from './riskNews';
import { endWardMedicines, presentStay, recordDeath } from './stays';
import { wasOperatedSince } from './whereNow';

type Visit = Encounter & Row;

const DAY = 86_400_000;

/** The emergency department has words of its own for how far a visit is. */
export const statusOf = (visit: Encounter): string =>
  String(visit.edStatus ?? (visit.status === 'active' ? 'treatment_in_progress' : 'discharged'));

/** Whoever lies in theatre, or came from there, needs no triage. */
export const statusNow = (call: Call, visit: Encounter): string => {
  const status = statusOf(visit);
  const waits = status === 'arrived' || status === 'triaged';
  return waits && wasOperatedSince(call, visit.patientId, visit.startedAt) ? 'treatment_in_progress' : status;
};

export const numberOf = (visit: { _id: string }): string => stayNumber('ED', visit);

/** The newest of each thing measured since they came, also by who recorded no triage, under the names of one. */
export function vitalsSince(call: Call, { _id, patientId, startedAt }: Visit): Fields {
  // A visit that waited on a device begins here later than its triage.
  const own = readingsOf(call, patientId).filter(
    ({ encounterId, recordedAt }) => encounterId === _id || recordedAt >= startedAt,
  );
  const latest = latestOf(own);
  const latestValue = (list: string) => latest[list] && inUsualUnit(latest[list] as Reading);
  const at = (list: string) => (latest[list] as Reading | undefined)?.recordedAt;
  return {
    recordedAt: latest.recordedAt,
    // One of them may be hours older than the newest.
    measuredAt: {
      bp: at('bloodPressure'),
      heartRate: at('heartRate'),
      temp: at('temperature'),
      spo2: at('oxygenSaturation'),
      respiration: at('respiratoryRate'),
    },
    heartRate: latestValue('heartRate'),
    respiratoryRate: latestValue('respiratoryRate'),
    oxygenSaturation: latestValue('oxygenSaturation'),
    temperature: latestValue('temperature'),
    bloodPressureSystolic: latest.systolicBP,
    bloodPressureDiastolic: latest.diastolicBP,
  };
}

/**
 * What laboratory, imaging, a finger-prick or a form have found of somebody who is there, and what their readings say only
 * together, for the boards, which judge each reading alone. What was noted long before they came puts nobody above the others.
 */
export function dangersOfVisit(call: Call, { patientId, startedAt, status }: Visit): string[] {
  const patient = call.table<Patient>('patients').get(patientId);
  if (status !== 'active' || !patient || !isTold(call, patientId)) return [];
  const sugar = criticalVitalsOf(call, patient).filter(({ kind }) => kind === 'sugar');
  const others = [comaDanger, bloodLossDanger, fetalHeartDanger, earlyWarningOf].map(find =>
    find(call, patient),
  );
  return [
    ...others.flatMap(found => found?.text ?? []),
    ...criticalResultsOf(call, patientId, Date.parse(startedAt) - DAY),
    ...sugar.map(({ text }) => text),
  ];
}

export function endEmergencyVisit(call: Call, visit: Visit, edStatus: string, said: Fields): Visit {
  // A mistaken visit of somebody who lies in a ward must not end what the ward does for them.
  const isInWard = presentStay(call, visit.patientId) !== undefined;
  if (!isInWard && edStatus === 'left_against_medical_advice') tellOfLeaving(call, visit.patientId);
  const left = leaveBed(call, visit);
  const endedAt = new Date().toISOString();
  if (!isInWard) {
    endTasks(call, visit.patientId);
    if (edStatus !== 'deceased') {
      endWardMedicines(call, left, endedAt);
      tellBloodBank(call, visit.patientId, 'discharged');
    }
  }
  // Whoever was brought in dead has not died as somebody wrote it down.
  const { doa } = (said.dispositionDetails ?? {}) as Fields;
  if (edStatus === 'deceased') recordDeath(call, visit.patientId, doa ? visit.startedAt : endedAt);
  const ended = { status: 'completed', edStatus, endedAt };
  return call.table<Encounter>('encounters').update(left._id, { ...said, ...ended });
}

/** A visit in which nothing has happened for a day: whoever comes again must not stand among those who were seen. */
export const isForgotten = (call: Call, visit: Visit): boolean =>
  visit.type === 'ED' &&
  statusOf(visit) !== 'admitted' &&
  [
    visit.startedAt,
    visit.updatedAt,
    // What a clinic has measured this morning says only that they are up and about.
    ...readingsOfStay(call, visit).flatMap(each => (each.encounterId === visit._id ? each.recordedAt : [])),
  ].every(at => Date.now() - Date.parse(String(at)) > DAY);

/** For somebody who comes again, wherever in the hospital: what is done now must not stand under the visit of before. */
export function endForgottenVisits(call: Call, patientId: string): void {
  const dischargeNotes = 'Nobody had closed this visit: it ended when they came again.';
  for (const visit of call.table<Encounter>('encounters').by('patientId', patientId))
    if (visit.status === 'active' && visit.facilityId === call.facilityId && isForgotten(call, visit))
      endEmergencyVisit(call, visit, 'discharged', { dischargeNotes });
}
