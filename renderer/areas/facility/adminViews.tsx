import { canSeeFacilityRequests } from '#core/access/facilityRequests';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { facilityScreens } from './screens';

export const views: ViewTable = {
  'facility-requests': view(facilityScreens.requests, { offered: canSeeFacilityRequests }),
  settings: view(facilityScreens.settings, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
};
