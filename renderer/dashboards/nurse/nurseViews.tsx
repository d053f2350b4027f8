import { hasWards, isFeatureVisible } from '#core/access/features';
import { getFacilityType, isDeathManagementEnabled } from '#core/session/sessionStore';
import { notBuiltPage } from '#ui/shell/notBuilt';
import { type AreaViews, joinAround, joinViews, type ViewTable, view } from '#ui/shell/viewTable';
import { commonViews, documentUpload } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/nurseViews.tsx', { eager: true });

const isClinic = () => getFacilityType()?.toLowerCase() === 'clinic';
const hasKitchen = () => hasWards() && isFeatureVisible('catering', !isClinic());

/** A nurse's views that no area has brought yet; an area takes a row over in its `nurseViews.tsx`. */
const waiting: ViewTable = {
  deceased: view(notBuiltPage('Deceased'), { offered: isDeathManagementEnabled }),
  wardMeals: view(notBuiltPage('Ward Meals'), { offered: hasKitchen }),
};

/** Every view of the nurse's dashboard. */
export const nurseViews = joinViews({ ...waiting, ...commonViews, documentUpload }, added);
export const AroundNurseViews = joinAround(added);
