import { type ViewTable, view } from '#ui/shell/viewTable';
import { pharmacyScreens } from './screens';

export const views: ViewTable = {
  drugMaster: view(pharmacyScreens.drugMaster),
  prnIntervalReview: view(pharmacyScreens.prnIntervalReview),
};
