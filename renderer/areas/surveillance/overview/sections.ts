import { type Sections, section } from '../shared/sections';
import { SurveillanceOverviewPage } from './SurveillanceOverviewPage';

export const sections: Sections = {
  // Everybody begins here: it comes with the frame, so that the first figures don't wait for code of their own.
  overview: section(SurveillanceOverviewPage, ({ open }) => ({
    onOpenFullMap: () => open('map-analytics', { origin: 'overview' }),
    onViewProgrammes: (programme?: string) =>
      open('programmes', programme ? { selected: programme } : undefined),
    onOpenAlerts: wanted => open('alerts', wanted),
  })),
};
