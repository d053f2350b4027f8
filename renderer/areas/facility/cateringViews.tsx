import { isMaintenanceRequestsOn } from '#core/access/facilityRequests';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { facilityScreens } from './screens';

/** The kitchen asks the workshop; its own requests stand on its desk. */
export const views: ViewTable = {
  'facility-requests': view(facilityScreens.requests, {
    props: () => ({ only: 'maintenance' as const }),
    offered: isMaintenanceRequestsOn,
  }),
};
