import { notBuiltPage } from '#ui/shell/notBuilt';
import { facilityModules } from '#ui/shell/shellSlots';
import { type AreaViews, joinAround, joinViews, type ViewTable, view } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/radiologyViews.tsx', { eager: true });

/** The imaging department's views that no area has brought yet; an area takes a row over in its `radiologyViews.tsx`. */
const waiting: ViewTable = {
  'facility-requests': view(notBuiltPage('Facility Requests'), {
    offered: facilityModules.showsFacilityRequests,
  }),
};

/** Every view of the radiology dashboard. */
export const radiologyViews = joinViews({ ...waiting, ...commonViews }, added);
export const AroundRadiologyViews = joinAround(added);
