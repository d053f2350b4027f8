import { type AreaViews, joinAround, joinViews } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/pharmacyViews.tsx', { eager: true });

/** Every view of the pharmacy's dashboard. */
export const pharmacyViews = joinViews(commonViews, added);
export const AroundPharmacyViews = joinAround(added);
