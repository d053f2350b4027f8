import { type ViewTable, view } from '#ui/shell/viewTable';
import { billingScreens } from './screens';

export const views: ViewTable = {
  billing: view(billingScreens.billing),
};
