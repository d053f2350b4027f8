import { listed, refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import { transfusionRequests } from '#servers/sample/wardWork';

/** Half of the nurses are in general wards, and most are at work. */
function assignableNurses(call: Call) {
  const text = (call.query.search ?? '').toLowerCase();
  return call
    .table('staff')
    .by('facilityId', call.facilityId)
    .filter(({ role }) => /nurse/i.test(String(role)))
    .map((nurse, index) => ({
      id: nurse.userId,
      name: nurse.name,
      employeeId: nurse.employeeId,
      email: nurse.email,
      wardName: index % 3 === 2 ? undefined : (nurse.department as string | undefined),
      shiftType: index % 3 === 2 ? undefined : 'day',
      isGeneralWard: nurse.department === 'Internal Medicine',
      hasActiveShift: index % 3 !== 2,
    }))
    .filter(({ name, employeeId, email }) =>
      [name, employeeId, email].join(' ').toLowerCase().includes(text),
    );
}

export default routes(ehr => {
  ehr.get('/blood-bank/transfusion-requests/assignable-nurses', call => listed(assignableNurses(call)));
  ehr.resource('/blood-bank/transfusion-requests', {
    filters: ['patientId'],
    required: ['patientId', 'bloodGroupRequired', 'componentRequired'],
    defaults: { status: 'pending', urgency: 'routine' },
    only: ['list', 'read', 'create'],
    sample: transfusionRequests,
  });
  ehr.patch('/blood-bank/transfusion-requests/:id/cancel', call => {
    const requests = call.table('blood-bank/transfusion-requests');
    const request = requests.need(call.params.id);
    if (request.facilityId !== call.facilityId) refuse(404, 'Request not found');
    if (!['pending', 'ready'].includes(String(request.status)))
      refuse(422, 'This request can no longer be cancelled');
    const { reason } = call.body;
    return requests.update(request._id, { status: 'cancelled', cancelReason: reason });
  });
});
