import { routes } from '../kit/routes';

export default routes(ehr => {
  ehr.resource('/patients', {
    search: ['firstName', 'lastName', 'mrn', 'phone'],
    required: ['firstName', 'lastName'],
  });
});
