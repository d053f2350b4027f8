import { messagingScreens } from '#ui/messaging/screens';
import { notBuilt } from '#ui/shell/notBuilt';
import { type AreaViews, backPage, given, joinViews, type ViewTable, view } from '#ui/shell/viewTable';

/**
 * The administrators' and front desk's views that no area has brought yet. An area takes a row over by naming it
 * in its `adminViews.tsx`, with the same habits; the row here can then go.
 */
const waiting: ViewTable = {
  'access-control': view(notBuilt('staff', 'Access Control')),
  reports: view(notBuilt('reports', 'Reports & Analytics')),
  facilityFeatures: view(notBuilt('settings', 'Facility Features')),
  audit: view(notBuilt('audit', 'Audit Logs/Conflicts')),
  levelAuthority: view(notBuilt('levelAuthority', 'Level Authority')),
};

const common: ViewTable = {
  messages: view(messagingScreens.messages, {
    props: context => ({ backPage: backPage(context), initialOptions: given(context, 'messages') }),
    toggle: true,
  }),
  emailSettings: view(messagingScreens.emailSettings),
};

/** Every view of the administrators and the front desk, shown by the pages `admin-auth` and `admin`. */
export const adminViews = joinViews(
  { ...waiting, ...common },
  import.meta.glob<AreaViews>('../../areas/*/adminViews.tsx', { eager: true }),
);
