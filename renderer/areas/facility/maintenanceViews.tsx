import { isCateringRequestsOn } from '#core/access/facilityRequests';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { facilityScreens } from './screens';

/** The workshop asks the kitchen; its own requests stand in its register. */
export const views: ViewTable = {
  'facility-requests': view(facilityScreens.requests, {
    props: () => ({ only: 'catering' as const }),
    offered: isCateringRequestsOn,
  }),
};
