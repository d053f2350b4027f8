import { routes } from '#servers/kit/routes';
import type { Encounter } from '#servers/sample/encounters';
import { departments, wards } from '#servers/sample/places';

export default routes(ehr => {
  ehr.resource('/departments', {
    sort: 'name',
    required: ['name'],
    unique: ['name'],
    writers: ['admin'],
    defaults: { status: 'active', state: 'enabled', acceptsConsultations: true },
    sample: () => departments,
  });
  // The patients that each department has now.
  ehr.get('/departments/patient-counts', call => {
    const counts = new Map<string, number>();
    for (const stay of call.table<Encounter>('encounters').by('status', 'active'))
      if (stay.facilityId === call.facilityId)
        counts.set(stay.departmentId, (counts.get(stay.departmentId) ?? 0) + 1);
    return call
      .table<{ name: string; status: string; facilityId: string }>('departments')
      .by('facilityId', call.facilityId)
      .filter(({ status }) => status === 'active')
      .map(({ _id, name }) => ({ departmentId: _id, id: _id, name, count: counts.get(_id) ?? 0 }))
      .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name));
  });
  ehr.resource('/wards', { sort: 'name', required: ['name'], writers: ['admin'], sample: () => wards });
});
