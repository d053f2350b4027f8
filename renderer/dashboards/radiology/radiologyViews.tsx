import { type AreaViews, joinAround, joinViews } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/radiologyViews.tsx', { eager: true });

/** Every view of the radiology dashboard; the areas bring them. */
export const radiologyViews = joinViews(commonViews, added);
export const AroundRadiologyViews = joinAround(added);
