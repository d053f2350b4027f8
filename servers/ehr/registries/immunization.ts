import { paged } from '#servers/kit/query';
import { checkRequired, routes } from '#servers/kit/routes';
import { immunizations } from '#servers/sample/requests';

export default routes(ehr => {
  ehr.sample('immunization', immunizations);
  ehr.get('/immunization/patient/:patientId', call => {
    const rows = call.table('immunization').by('patientId', call.params.patientId);
    rows.sort((a, b) => String(b.administeredDate).localeCompare(String(a.administeredDate)));
    return paged(rows, call.query);
  });
  ehr.post('/immunization', call => {
    checkRequired(call.body, ['patientId', 'vaccineName', 'administeredDate']);
    const { _id: patientId } = call.table('patients').need(call.body.patientId);
    const administeredBy = { name: `${call.user.firstName} ${call.user.lastName}`, role: call.user.roles[0] };
    const record = { status: 'completed', fhirStatus: 'completed', administeredBy, ...call.body };
    return call.table('immunization').add({ ...record, patientId, facilityId: call.facilityId });
  });
});
