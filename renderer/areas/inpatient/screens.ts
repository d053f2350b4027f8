import { screen } from '#ui/shell/screen';

export const inpatientScreens = {
  beds: screen(() => import('./beds/BedsAndWardsPage').then(m => m.BedsAndWardsPage)),
  bedsManagement: screen(() => import('./setup/WardsAndBedsPage').then(m => m.WardsAndBedsPage)),
};
