import { listed, refuse } from '../kit/answers';
import { type Call, routes } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { labRequests } from '../sample/requests';

function report(call: Call, request: Row | undefined): Fields {
  if (!request || (call.query.patientId && request.patientId !== call.query.patientId))
    refuse(404, 'Report not found');
  const { results, ...order } = request;
  const tests = Array.isArray(results) ? (results as Fields[]) : [];
  return { ...order, tests, hasCritical: tests.some(test => test.flag === 'critical') };
}

export default routes(lis => {
  lis.sample('requests', labRequests);
  lis.get('/laboratory/requests/patient/:patientId', call => {
    const rows = call.table('requests').by('patientId', call.params.patientId);
    rows.sort((a, b) => String(b.requestDate).localeCompare(String(a.requestDate)));
    return listed(rows.map(({ results, ...order }) => order));
  });
  lis.get('/laboratory/incoming-requests/search', call => {
    const { requestedBy, limit } = call.query;
    const rows = call
      .table('requests')
      .by('doctorId', requestedBy)
      .sort((a, b) => String(b.requestDate).localeCompare(String(a.requestDate)));
    const patients = call.table<Patient>('ehr:patients');
    return listed(
      rows.slice(0, Number(limit) || 100).map(({ results, ...order }) => {
        const { _id, mrn, fullName, dateOfBirth, gender } = patients.get(order.patientId) ?? {};
        return {
          ...order,
          patientName: fullName,
          patient: { _id, mrn, name: fullName, dateOfBirth, gender },
        };
      }),
    );
  });
  lis.get('/laboratory/requests/:id/report', call =>
    report(call, call.table('requests').get(call.params.id)),
  );
  lis.get('/laboratory/reports/by-fhir/:id', call =>
    report(call, call.table('requests').first('fhirId' as '_id', call.params.id)),
  );
});
