/*
 * Offers the approvals screen of maintenance as a view.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { maintenanceScreens } from './screens';

export const views: ViewTable = {
  approvals: view(maintenanceScreens.approvals),
};
