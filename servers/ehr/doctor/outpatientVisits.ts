import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';

function shown(call: Call, visit: Encounter): Fields {
  const patient = call.table<Patient>('patients').get(visit.patientId);
  return {
    ...visit,
    patient: patient && { _id: patient._id, id: patient._id, name: patient.fullName, mrn: patient.mrn },
    patientName: patient?.fullName,
    visitType: visit.visitType ?? 'new_consultation',
    visitDate: visit.startedAt,
    reason: visit.reasonForVisit,
    clinician: { id: visit.doctorId, name: visit.doctorName },
    facilityName: call.table('facilities').get(visit.facilityId)?.name,
  };
}

const isHere = (call: Call, { type, facilityId }: Encounter) =>
  type === 'OPD' && facilityId === call.facilityId;

function list(call: Call) {
  const words = (call.query.search ?? '').toLowerCase().split(/\s+/).filter(Boolean);
  const patients = call.table<Patient>('patients');
  const isWanted = ({ patientId }: Encounter) => {
    const patient = patients.get(patientId);
    const text = `${patient?.fullName} ${patient?.mrn} ${patient?.veltoId}`.toLowerCase();
    return words.every(word => text.includes(word));
  };
  const rows = call
    .table<Encounter>('encounters')
    .by('facilityId', call.facilityId)
    .filter(visit => isHere(call, visit) && isWanted(visit))
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt));
  return paged(rows, call.query, { show: visit => shown(call, visit), limit: 50 });
}

export default routes(ehr => {
  ehr.get('/outpatient/visits', list);
  ehr.get('/outpatient/visits/v2', list);
  ehr.get('/outpatient/visits/:id', call => {
    const visit = call.table<Encounter>('encounters').need(call.params.id);
    return isHere(call, visit) ? shown(call, visit) : refuse(404, 'Visit not found');
  });
});
