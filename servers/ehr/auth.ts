import { routes } from '../kit/routes';
import { addSignIn, selectFacility } from '../kit/signIn';
import { accounts } from '../sample/staff';

export default routes(ehr => {
  ehr.sample('accounts', accounts, true);
  addSignIn(ehr);
  ehr.put('/auth/select-facility', selectFacility);
  ehr.put('/auth/select-facility-doctor', selectFacility);
});
