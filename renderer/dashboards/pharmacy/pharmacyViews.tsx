import { notBuiltPage } from '#ui/shell/notBuilt';
import { type AreaViews, joinAround, joinViews, type ViewTable, view } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/pharmacyViews.tsx', { eager: true });

/** The pharmacy's views that no area has brought yet; an area takes a row over in its `pharmacyViews.tsx`. */
const waiting: ViewTable = {
  reports: view(notBuiltPage('Reports')),
};

/** Every view of the pharmacy's dashboard. */
export const pharmacyViews = joinViews({ ...waiting, ...commonViews }, added);
export const AroundPharmacyViews = joinAround(added);
