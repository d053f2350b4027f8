import { refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { openCriticals, takeNote } from '#servers/shared/laboratoryCriticals';
import { shownPatient } from '#servers/shared/shownPatient';
import { ownPatients } from './nurseScope';

const seenBy = (call: Call) => call.table<{ alertId: string; userId: string }>('seen-alerts');

/** A critical result as an alert for whoever looks after the patient. */
const alertOf = (call: Call, result: Row) => ({
  _id: result._id,
  id: result._id,
  type: 'critical',
  title: result.text,
  message: `${String(result.text)} critical`,
  patientId: result.patientId,
  patientName: result.patientName,
  patient: shownPatient(call, result.patientId),
  location: result.room,
  createdAt: result.resultedAt,
});

/** What somebody has to know at once of the patients in their care. */
export default routes(ehr => {
  ehr.get('/dashboard/alerts/user/:userId', call => {
    if (call.params.userId !== call.user._id) refuse(403, 'These alerts are for somebody else');
    const seen = new Set(
      seenBy(call)
        .by('userId', call.user._id)
        .map(each => each.alertId),
    );
    const own = ownPatients(call, call.user._id);
    return openCriticals(call)
      .filter(result => own.has(String(result.patientId)) && !seen.has(result._id))
      .map(result => alertOf(call, result));
  });
  const see = (call: Call<'id'>) => seenBy(call).add({ alertId: call.params.id, userId: call.user._id });
  ehr.patch('/dashboard/alerts/:id/read', see);
  ehr.patch('/dashboard/alerts/:id/acknowledge', call => takeNote(call, call.params.id) ?? see(call));
});
