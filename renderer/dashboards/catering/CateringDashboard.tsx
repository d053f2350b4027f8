import { cateringService } from '#areas/catering/services/cateringService';
import { CateringStart } from '#areas/catering/shared/kitchen';
import { ServiceDashboard } from '../ServiceDashboard';
import { cateringEntries, cateringViews } from './cateringNav';

/** The kitchen's page, for its supervisor and its staff. */
export const CateringDashboard = () => (
  <ServiceDashboard
    page="catering"
    roleLabel="Catering"
    home="today"
    dashboard={cateringViews}
    load={cateringService.bootstrap}
    changes={['catering']}
    context={CateringStart}
    entries={start => cateringEntries(start?.user.isSupervisor === true)}
    offline="Catering keeps working here: approvals, dispatch, stock and ward changes are saved on this computer and sent when the connection returns. Menu changes, settings, requests and reports need a connection."
  />
);
