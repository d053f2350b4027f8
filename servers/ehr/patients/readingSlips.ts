import { toVisitVitals, type VitalSlug } from '#areas/patients/services/vitalTypes';
import { isRecord } from '#core/kit/answers';
import { accountName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { Reading } from '#servers/sample/care';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';
import { criticalVitalsOf, earlyWarningOf } from '#servers/shared/criticalVitals';
import { notify } from '#servers/shared/notifications';
import { orOnCall } from '#servers/shared/onCall';
import { isOwnSlip, needOwnSlip } from '#servers/shared/ownSlips';
import { carersNow } from '#servers/shared/patientNow';
import { formOf, IN_FORM, INTENSIVE, readingsOf } from '#servers/shared/readings';
import { readable } from '#servers/shared/recordRows';
import { takeOffSheet } from '#servers/shared/recoverySheet';

/** They stand in a form of their own as well, and are corrected there. */
const ELSEWHERE: readonly unknown[] = ['clinic', 'emergency', INTENSIVE, IN_FORM];

/** What was taken back, the newest first: nothing else shows it any more. */
function takenBack(call: Call, patientId: string): Reading[] {
  const all = call.table<Reading>('taken-back-readings').by('patientId', patientId);
  return readable(call, 'patient-vitals', patientId, all).sort((a, b) =>
    b.recordedAt.localeCompare(a.recordedAt),
  );
}

const ownOf = (call: Call, patientId: string): Reading[] =>
  readingsOf(call, patientId)
    .filter(each => isOwnSlip(call, each) && !ELSEWHERE.includes(each.source))
    .reverse();

/** Out of the table, or the form, in which it stands: whoever reads those needs to know nothing of slips. */
function takeOut(call: Call, { _id }: Reading): void {
  const form = formOf(call, _id);
  if (!form) return void call.table('patient-vitals').remove(_id);
  const { table, row, fields } = form;
  table.remove(row._id);
  table.add(Object.fromEntries(Object.entries(row).filter(([name]) => !fields.includes(name))));
}

/** A visit that was opened for a reading holds it as well. */
function takeOutOfVisit(call: Call, reading: Reading): void {
  const visits = call.table<Encounter>('encounters');
  const visit = visits.get(reading.encounterId);
  if (!visit || !isRecord(visit.vitals)) return;
  const taken = toVisitVitals({ slug: reading.kind as VitalSlug, body: reading });
  const isOther = ([name, value]: [string, unknown]) => JSON.stringify(value) !== JSON.stringify(taken[name]);
  visits.update(visit._id, { vitals: Object.fromEntries(Object.entries(visit.vitals).filter(isOther)) });
}

/** From now on it counts nowhere. Whoever may be treating what was dangerous in it hears that it was none. */
function takeBack(call: Call<'patientId' | 'id'>): Fields {
  const { patientId, id } = call.params;
  const known = takenBack(call, patientId).find(({ _id }) => _id === id);
  if (known) return known;
  const reading = readingsOf(call, patientId).find(({ _id }) => _id === id);
  if (!reading || ELSEWHERE.includes(reading.source)) refuse(404, 'There is no such reading');
  const takenBackReason = needOwnSlip(call, reading);
  const patient = call.table<Patient>('patients').need(patientId);
  // A reading that is dangerous with others alone has alarmed as well.
  const alarmed = () => [...criticalVitalsOf(call, patient), earlyWarningOf(call, patient)];
  const before = alarmed();
  takeOut(call, reading);
  takeOutOfVisit(call, reading);
  takeOffSheet(call, reading);
  const isOver = alarmed().every(each => !each);
  const alarm = before.find(each => each && (each.id === id || isOver));
  for (const carer of alarm ? orOnCall(call, carersNow(call, patientId), patientId) : [])
    if (carer !== call.user._id)
      notify(call, carer, {
        title: 'Critical vital sign was a slip',
        message: `${patient.fullName}: ${alarm!.text} does not count. ${accountName(call.user)}: ${takenBackReason}`,
        type: 'critical',
        priority: 'high',
        patientId,
      });
  const takenBackAt = new Date().toISOString();
  return call.table('taken-back-readings').add({ ...reading, takenBackAt, takenBackReason });
}

export default routes({ read: 'patient:read', write: 'patient:update' }, ehr => {
  ehr.get('/patient-vitals/:patientId/slips', call => ({
    own: ownOf(call, call.params.patientId),
    takenBack: takenBack(call, call.params.patientId),
  }));
  ehr.post('/patient-vitals/:patientId/slips/:id', takeBack);
});
