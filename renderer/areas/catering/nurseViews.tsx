/*
 * Registers the ward meals screen, offered only where there are wards and catering requests are
 * switched on.
 */
import { isCateringRequestsOn } from '#core/access/facilityRequests';
import { hasWards } from '#core/access/features';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { cateringScreens } from './screens';

export const views: ViewTable = {
  wardMeals: view(cateringScreens.wardMeals, { offered: () => hasWards() && isCateringRequestsOn() }),
};
