import { isDeathManagementEnabled } from '#core/session/sessionStore';
import { notBuiltPage } from '#ui/shell/notBuilt';
import { type AreaViews, joinAround, joinViews, type ViewTable, view } from '#ui/shell/viewTable';
import { commonViews, documentUpload } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/nurseViews.tsx', { eager: true });

/** A nurse's views that no area has brought yet; an area takes a row over in its `nurseViews.tsx`. */
const waiting: ViewTable = {
  deceased: view(notBuiltPage('Deceased'), { offered: isDeathManagementEnabled }),
};

/** Every view of the nurse's dashboard. */
export const nurseViews = joinViews({ ...waiting, ...commonViews, documentUpload }, added);
export const AroundNurseViews = joinAround(added);
