/*
 * Enters the map's page among the sections, imported on demand; any origin but 'facilities'
 * becomes 'overview'.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  'map-analytics': section(
    lazily(() => import('./MapAnalyticsPage').then(module => module.MapAnalyticsPage)),
    ({ back, options }) => ({
      onBack: back,
      origin: options.origin === 'facilities' ? ('facilities' as const) : ('overview' as const),
    }),
    { over: ['overview', 'facilities'] },
  ),
};
