import { type AreaViews, joinViews } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';

/** Every view of the workshop's dashboard; the areas bring them. */
export const maintenanceViews = joinViews(
  commonViews,
  import.meta.glob<AreaViews>('../../areas/*/maintenanceViews.tsx', { eager: true }),
);
