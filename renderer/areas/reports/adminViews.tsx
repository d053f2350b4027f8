/*
 * Registers the analytics screen in the view table under the key `reports`.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { reportScreens } from './screens';

export const views: ViewTable = {
  reports: view(reportScreens.analytics),
};
