import { type AreaViews, joinAround, joinViews } from '#ui/shell/viewTable';
import { commonViews, documentUpload } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/nurseViews.tsx', { eager: true });

/** Every view of the nurse's dashboard. */
export const nurseViews = joinViews({ ...commonViews, documentUpload }, added);
export const AroundNurseViews = joinAround(added);
