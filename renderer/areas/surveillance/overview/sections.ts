import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  overview: section(
    lazily(() => import('./SurveillanceOverviewPage').then(module => module.SurveillanceOverviewPage)),
    ({ open }) => ({
      onOpenFullMap: () => open('map-analytics', { origin: 'overview' }),
      onViewProgrammes: (programme?: string) =>
        open('programmes', programme ? { selected: programme } : undefined),
      onOpenAlerts: () => open('alerts'),
    }),
  ),
};
