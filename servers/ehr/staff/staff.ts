import { listed } from '#servers/kit/answers';
import { paged, select } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import { isDoctor, type StaffMember, staff } from '#servers/sample/staff';

const isHere = (facilityId: string) => (row: StaffMember) =>
  !facilityId || row.facilityIds.includes(facilityId);

function list(call: Call, belongs: (row: StaffMember) => boolean = () => true) {
  const { facilityId: _own, ...query } = call.query;
  return paged(
    select(
      call.table<StaffMember>('staff'),
      query,
      { sort: 'name' },
      row => isHere(call.facilityId)(row) && belongs(row),
    ),
    query,
  );
}

export default routes(ehr => {
  ehr.sample('staff', staff, true);
  ehr.get('/staff/all-staff', call => list(call));
  ehr.get('/staff/batch', ({ query, table }) =>
    listed(
      (query.ids ?? '').split(',').flatMap(id => table('staff').get(id) ?? table('staff').by('userId', id)),
    ),
  );
  ehr.get('/doctors', call => list(call, isDoctor));
  // Screens hold either of a person's two identifiers: their staff record's or their account's.
  for (const person of ['/staff/:id', '/doctors/:id'] as const)
    ehr.get(
      person,
      ({ table, params }) => table('staff').first('userId', params.id) ?? table('staff').need(params.id),
    );
  ehr.put(
    '/staff/:id',
    ({ table, params, body }) => {
      const person = table('staff').first('userId', params.id) ?? table('staff').need(params.id);
      const { _id, id, userId, facilityId, ...changes } = body;
      return table('staff').update(person._id, changes);
    },
    { roles: ['billing officer'] },
  );
});
