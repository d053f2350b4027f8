import { settingsScreens } from '#areas/auth/screens';
import { type AreaViews, joinViews, view } from '#ui/shell/viewTable';

const added = import.meta.glob<AreaViews>('../../areas/*/researchViews.tsx', { eager: true });

/** Every view of the research dashboard. Messages name people, and have no place there. */
export const researchViews = joinViews(
  {
    ownSettings: view(settingsScreens.userSettings, {
      props: ({ onUserUpdate }) => ({ onUserUpdate }),
    }),
  },
  added,
);
