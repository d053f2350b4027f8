import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';

type Visit = Encounter & Row;

const visitsOf = (call: Call) => call.table<Encounter>('encounters');

/** The emergency department has words of its own for how far a visit is. */
const statusOf = (visit: Encounter) =>
  String(visit.edStatus ?? (visit.status === 'active' ? 'treatment_in_progress' : 'discharged'));

function shown(call: Call, visit: Visit): Fields {
  const patient = call.table<Patient>('patients').get(visit.patientId);
  return {
    ...visit,
    visitNumber: `ED-${visit._id.slice(0, 6).toUpperCase()}`,
    status: statusOf(visit),
    patient: patient && { id: patient._id, name: patient.fullName, mrn: patient.mrn },
    patientName: patient?.fullName,
    arrivalDate: visit.startedAt,
    chiefComplaint: visit.reasonForVisit,
  };
}

function list(call: Call) {
  const { patientId, status } = call.query;
  const own = patientId ? visitsOf(call).by('patientId', patientId) : visitsOf(call).by('type', 'ED');
  const rows = own
    .filter(visit => visit.type === 'ED' && visit.facilityId === call.facilityId)
    .filter(visit => !status || status === 'all' || status.split(',').includes(statusOf(visit)))
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt));
  return paged(rows, call.query, { show: visit => shown(call, visit), limit: 50 });
}

function need(call: Call<'id'>): Visit {
  const visit = visitsOf(call).need(call.params.id);
  const isOurs = visit.type === 'ED' && visit.facilityId === call.facilityId;
  return isOurs ? visit : refuse(404, 'Emergency visit not found');
}

export default routes(ehr => {
  ehr.get('/emergency', list);
  ehr.get('/emergency/v2', list);
  ehr.get('/emergency/:id', call => shown(call, need(call)));
  ehr.post('/emergency/:id/discharge', call => {
    const visit = need(call);
    if (visit.status !== 'active') refuse(422, 'This emergency visit is closed already');
    const { outcome, dischargeInstructions } = call.body;
    const change = { status: 'completed', edStatus: 'discharged', endedAt: new Date().toISOString() };
    return shown(call, visitsOf(call).update(visit._id, { ...change, outcome, dischargeInstructions }));
  });
});
