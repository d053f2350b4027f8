import { refuse } from '#servers/kit/answers';
import { paged, select } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';

interface Conflict {
  status: string;
  userId: string;
  facilityId: string;
}

/** Writes that arrived late and met a newer record: somebody decides which one holds. */
export default routes(ehr => {
  const conflicts = (call: Call) => call.table<Conflict>('offline-sync/conflicts');
  const isHere = (call: Call) => (each: Conflict) => each.facilityId === call.facilityId;
  ehr.get('/offline-sync/conflicts', call =>
    paged(
      select(conflicts(call), call.query, {}, each => each.userId === call.user._id),
      call.query,
    ),
  );
  ehr.get('/offline-sync/conflicts/facility', call =>
    paged(select(conflicts(call), call.query, {}, isHere(call)), call.query),
  );
  ehr.get('/offline-sync/conflicts/stats', call => {
    const here = conflicts(call).all().filter(isHere(call));
    const pending = here.filter(each => each.status === 'pending').length;
    return { total: here.length, pending, resolved: here.length - pending };
  });
  ehr.get('/offline-sync/conflicts/:id', call => conflicts(call).need(call.params.id));
  ehr.post('/offline-sync/conflicts/:id/resolve', call => {
    const conflict = conflicts(call).need(call.params.id);
    if (!isHere(call)(conflict)) refuse(404, 'Conflict not found');
    if (conflict.status !== 'pending') refuse(422, 'This conflict is resolved already');
    const resolution = { ...call.body, status: 'resolved', resolvedBy: call.user._id };
    return conflicts(call).update(conflict._id, resolution);
  });
  ehr.get('/offline-sync/status', call => {
    const pending = conflicts(call)
      .by('userId', call.user._id)
      .filter(each => each.status === 'pending').length;
    return { conflicts: pending, serverTime: new Date().toISOString() };
  });
});
