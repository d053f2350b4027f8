import { routes } from '../kit/routes';
import { departments, wards } from '../sample/places';

export default routes(ehr => {
  ehr.resource('/departments', {
    sort: 'name',
    required: ['name'],
    unique: ['name'],
    writers: ['admin'],
    defaults: { status: 'active', state: 'enabled', acceptsConsultations: true },
    sample: () => departments,
  });
  ehr.resource('/wards', { sort: 'name', required: ['name'], writers: ['admin'], sample: () => wards });
});
