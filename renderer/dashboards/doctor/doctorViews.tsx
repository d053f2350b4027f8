import { type AreaViews, joinAround, joinViews } from '#ui/shell/viewTable';
import { commonViews, documentUpload } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/doctorViews.tsx', { eager: true });

/** Every view of the doctor's dashboard. */
export const doctorViews = joinViews({ ...commonViews, documentUpload }, added);
export const AroundDoctorViews = joinAround(added);
