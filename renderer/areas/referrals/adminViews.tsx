/*
 * Extends the referral views with one that hands the centre screen its records tab.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { referralViews } from './referralViews';
import { referralScreens } from './screens';

export const views: ViewTable = {
  ...referralViews,
  dataSharing: view(referralScreens.centre, { props: () => ({ tab: 'records' as const }) }),
};
