import { isDeathManagementEnabled } from '#core/session/sessionStore';
import { notBuiltPage } from '#ui/shell/notBuilt';
import {
  type AreaViews,
  given,
  joinAround,
  joinViews,
  type ViewTable,
  view,
  visits,
} from '#ui/shell/viewTable';
import { commonViews, documentUpload } from '../commonViews';

const added = import.meta.glob<AreaViews>('../../areas/*/doctorViews.tsx', { eager: true });

/** A doctor's views that no area has brought yet; an area takes a row over in its `doctorViews.tsx`. */
const waiting: ViewTable = {
  postmortem: view(notBuiltPage('Post-mortem Examinations'), {
    props: context => ({ options: given(context, 'postmortem') }),
    fresh: visits('postmortem'),
    afresh: () => true,
    keep: options => (options?.postmortemId ? { postmortemId: options.postmortemId } : null),
    offered: isDeathManagementEnabled,
  }),
};

/** Every view of the doctor's dashboard. */
export const doctorViews = joinViews({ ...waiting, ...commonViews, documentUpload }, added);
export const AroundDoctorViews = joinAround(added);
