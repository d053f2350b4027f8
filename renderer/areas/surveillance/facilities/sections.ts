import { lazily, type Sections, section } from '../shared/sections';

/**
 * Loads the facilities page on first use and turns its two callbacks into calls of open for other
 * sections.
 */
export const sections: Sections = {
  facilities: section(
    lazily(() => import('./SurveillanceFacilitiesPage').then(module => module.SurveillanceFacilitiesPage)),
    ({ open }) => ({
      onViewDetails: () => open('predictive-details'),
      onOpenFullMap: () => open('map-analytics', { origin: 'facilities' }),
    }),
  ),
};
