/*
 * Loads the analytics page on demand and picks its named export.
 */
import { screen } from '#ui/shell/screen';

export const reportScreens = {
  analytics: screen(() => import('./tabs/ReportsAnalyticsPage').then(module => module.ReportsAnalyticsPage)),
};
