import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';

type Stay = Encounter & Row;

const staysOf = (call: Call) => call.table<Encounter>('encounters');
const isHere = (call: Call, stay: Encounter) => stay.facilityId === call.facilityId;
const NONE = 'No active admission found for this patient';

function shown(call: Call, stay: Stay): Fields {
  const patient = call.table<Patient>('patients').get(stay.patientId);
  const doctor = { id: stay.doctorId, name: stay.doctorName };
  const isOver = stay.status !== 'active';
  return {
    admissionNumber: `ADM-${stay._id.slice(0, 6).toUpperCase()}`,
    attendingDoctor: doctor,
    admittingDoctorId: stay.doctorId,
    provisionalDiagnosis: stay.diagnosis,
    ...(isOver && { finalDiagnosis: stay.diagnosis }),
    ...stay,
    patient: patient && { id: patient._id, name: patient.fullName, mrn: patient.mrn },
    patientNameSnapshot: patient?.fullName,
    admissionDate: stay.startedAt,
    dischargeDate: isOver ? stay.endedAt : undefined,
    chiefComplaint: stay.reasonForVisit,
  };
}

function list(call: Call) {
  const { status = 'all', patientId, search = '' } = call.query;
  const words = search.toLowerCase();
  const own = patientId ? staysOf(call).by('patientId', patientId) : staysOf(call).by('type', 'IPD');
  const rows = own
    .filter(stay => stay.type === 'IPD' && isHere(call, stay))
    .filter(stay => status === 'all' || stay.status === status)
    .filter(stay => {
      if (!words || stay.patientId === search) return true;
      const name = call.table<Patient>('patients').get(stay.patientId)?.fullName ?? '';
      return name.toLowerCase().includes(words);
    })
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt));
  return paged(rows, call.query, { show: stay => shown(call, stay), limit: 50 });
}

const present = (call: Call, patientId: unknown): Stay | undefined =>
  staysOf(call)
    .by('patientId', patientId)
    .find(stay => stay.type === 'IPD' && stay.status === 'active' && isHere(call, stay));

function need(call: Call<'id'>): Stay {
  const stay = staysOf(call).need(call.params.id);
  return stay.type === 'IPD' && isHere(call, stay) ? stay : refuse(404, 'Admission not found');
}

/** Ends the stay and leaves the bed to the cleaners. */
function discharge(call: Call, stay: Stay | undefined): Fields {
  if (stay?.status !== 'active') refuse(422, NONE);
  const { patientId, ...body } = call.body;
  const endedAt = new Date().toISOString();
  const updated = staysOf(call).update(stay._id, { ...body, status: 'discharged', endedAt });
  if (stay.bedId && call.table('beds').get(stay.bedId))
    call.table('beds').update(stay.bedId, { status: 'cleaning', patientId: null, encounterId: null });
  return shown(call, updated);
}

export default routes(ehr => {
  ehr.get('/inpatient/admissions/v2', list);
  ehr.get('/inpatient/admissions/:id', call => shown(call, need(call)));
  ehr.patch('/inpatient/admissions/discharge-by-patient', call =>
    discharge(call, present(call, call.body.patientId)),
  );
  ehr.patch('/inpatient/admissions/:id/discharge', call => discharge(call, need(call)));
  ehr.get('/appointments/patient-admission-summary', call => {
    const stay = present(call, call.query.patientId);
    return { admission: stay ? { ...shown(call, stay), admissionId: stay._id } : null };
  });
});
