import { isMaintenanceRequestsOn } from '#core/access/facilityRequests';
import { notBuiltPage } from '#ui/shell/notBuilt';
import { type AreaViews, joinViews, type ViewTable, view } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/cateringViews.tsx', { eager: true });

/** The kitchen's views that no area has brought yet; an area takes a row over in its `cateringViews.tsx`. */
const waiting: ViewTable = {
  'facility-requests': view(notBuiltPage('Facility Requests'), { offered: isMaintenanceRequestsOn }),
};

/** Every view of the kitchen's dashboard. */
export const cateringViews = joinViews({ ...waiting, ...commonViews }, added);
