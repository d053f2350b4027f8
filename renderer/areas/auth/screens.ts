import { screen } from '#ui/shell/screen';

/** What everybody sets for themselves, as a page inside the roles' frames. */
export const settingsScreens = {
  userSettings: screen(() => import('./settings/UserSettingsPage').then(m => m.UserSettingsPage)),
};
