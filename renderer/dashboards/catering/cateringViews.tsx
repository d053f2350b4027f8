import { type AreaViews, joinViews } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/cateringViews.tsx', { eager: true });

/** Every view of the kitchen's dashboard; the areas bring them. */
export const cateringViews = joinViews(commonViews, added);
