import { listed } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { criticalResults, externalCriticals } from '#servers/sample/criticalResults';
import { shownPatient } from '#servers/shared/shownPatient';

const waiting = (call: Call, table: string, doctorId: string | undefined): Row[] =>
  call
    .table(table)
    .all()
    .filter(row => row.facilityId === call.facilityId && !row.acknowledgedAt)
    .filter(row => !doctorId || row.doctorId === doctorId)
    .filter(row => !call.query.patientId || row.patientId === call.query.patientId)
    .sort((a, b) => String(b.resultedAt).localeCompare(String(a.resultedAt)))
    .map(row => ({ ...row, patient: shownPatient(call, row.patientId) }));

/** Results that somebody has to take note of at once. */
export default routes(ehr => {
  ehr.sample('critical-results', criticalResults);
  ehr.sample('external-criticals', externalCriticals);

  const seen = (call: Call) => ({ acknowledgedAt: new Date().toISOString(), acknowledgedBy: call.user._id });
  ehr.get('/dashboard/critical-lab-alerts', call =>
    listed(waiting(call, 'critical-results', call.query.doctorId)),
  );
  ehr.patch('/patients/:patientId/lab-results/:id/acknowledge', call =>
    call.table('critical-results').update(call.params.id, { ...call.body, ...seen(call) }),
  );
  ehr.get('/external-diagnostics/critical/pending', call =>
    listed(waiting(call, 'external-criticals', call.user._id)),
  );
  ehr.patch('/external-diagnostics/items/:id/critical-ack', call =>
    call.table('external-criticals').update(call.params.id, { ...call.body, ...seen(call) }),
  );
});
