import { refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Patient } from '#servers/sample/patients';
import { notify } from '#servers/shared/notifications';

const requests = (call: Call) => call.table('consultation-requests');

interface Department {
  name: string;
  status: string;
  specialtyCode?: string;
  acceptsConsultations?: boolean;
}

/** Where each step may start from. */
const STEPS: Record<string, { from: string[]; to: string }> = {
  transfer: { from: ['accepted'], to: 'transferred' },
  complete: { from: ['accepted', 'transferred'], to: 'completed' },
  cancel: { from: ['pending', 'under_review'], to: 'cancelled' },
};

function move(call: Call<'id'>, from: readonly string[], to: string, changes: Fields = {}): Row {
  const request = requests(call).need(call.params.id);
  const status = String(request.status ?? 'pending');
  if (!from.includes(status)) refuse(422, `Cannot transition a consultation request from ${status} to ${to}`);
  return requests(call).update(request._id, { ...changes, status: to });
}

function create(call: Call): Fields {
  const { patientId, departmentId, ...body } = call.body;
  const patient = call.table<Patient>('patients').get(patientId) ?? refuse(404, 'Patient not found');
  const department =
    call.table<Department>('departments').get(departmentId) ?? refuse(404, 'Department not found');
  if (department.status !== 'active' || department.acceptsConsultations === false)
    refuse(422, `${department.name} takes no consultation requests`);
  for (const name of ['provisionalDiagnosis', 'clinicalNotes'])
    if (!String(body[name] ?? '').trim()) refuse(400, `${name} should not be empty`);
  return {
    ...body,
    patientId,
    patientName: patient.fullName,
    departmentId,
    departmentName: department.name,
    department: { specialtyCode: department.specialtyCode },
    consultationNumber: `CON-${String(500 + requests(call).size)}`,
    requestingDoctorId: call.user._id,
    requestingDoctorName: `${String(call.user.firstName)} ${String(call.user.lastName)}`,
    status: 'pending',
    facilityId: call.facilityId,
  };
}

function respond(call: Call<'id'>): Row {
  const { acceptanceDecision, formAssignments, consultantId, ...body } = call.body;
  const to = acceptanceDecision ? 'accepted' : 'declined';
  const consultant = call.table<{ userId: string; name: string }>('staff').first('userId', consultantId);
  const request = move(call, ['pending', 'under_review'], to, {
    ...body,
    consultantId,
    consultantName: consultant?.name,
    respondedAt: new Date().toISOString(),
  });
  if (acceptanceDecision && Array.isArray(formAssignments)) {
    for (const form of formAssignments as Fields[])
      call.table('consultation-forms').add({ ...form, consultationId: request._id, status: 'not_started' });
  }
  notify(call, String(request.requestingDoctorId), {
    title: `Consultation ${to}`,
    message: `${String(request.departmentName)}: ${String(request.patientName ?? 'your patient')}`,
    type: 'consultation',
  });
  return request;
}

const withName = (row: Row, call: Call): Fields => ({
  ...row,
  patientName: row.patientName ?? call.table<Patient>('patients').get(row.patientId)?.fullName,
});

/** One department asks another for its opinion; the lists of one patient stand with what was ordered for them. */
export default routes(ehr => {
  ehr.get('/consultation-requests/stats', call => {
    const rows = requests(call).by('facilityId', call.facilityId);
    const count = (status: string) => rows.filter(row => row.status === status).length;
    return { total: rows.length, pending: count('pending'), accepted: count('accepted') };
  });
  ehr.get('/consultation-requests/department/:departmentId', call =>
    requests(call)
      .by('departmentId', call.params.departmentId)
      .map(row => withName(row, call)),
  );
  ehr.post('/consultation-requests', call => requests(call).add(create(call)));
  ehr.resource('/consultation-requests', {
    only: ['list', 'read'],
    show: withName,
  });
  ehr.patch('/consultation-requests/:id/respond', respond);
  for (const [name, { from, to }] of Object.entries(STEPS))
    ehr.patch(`/consultation-requests/:id/${name}`, call => move(call, from, to));

  ehr.get('/consultation-requests/:id/forms', call =>
    call.table('consultation-forms').by('consultationId', call.params.id),
  );
  ehr.post('/consultation-requests/:id/forms', call =>
    call.table('consultation-forms').add({
      status: 'not_started',
      ...call.body,
      consultationId: requests(call).need(call.params.id)._id,
    }),
  );
  ehr.patch('/consultation-requests/:id/forms/:linkId', call =>
    call.table('consultation-forms').update(call.params.linkId, { status: call.body.status }),
  );
});
