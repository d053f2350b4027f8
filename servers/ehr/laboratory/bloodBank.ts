import { refuse } from '#servers/kit/answers';
import { routes } from '#servers/kit/routes';
import { transfusionRequests } from '#servers/sample/wardWork';

export default routes(ehr => {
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
