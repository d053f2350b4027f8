import { routes } from '../kit/routes';
import { facilities } from '../sample/facilities';

export default routes(ehr => {
  ehr.sample('facilities', () => facilities, true);
  ehr.resource('/facilities', { shared: true, only: ['read', 'update'], writers: ['admin'] });
});
