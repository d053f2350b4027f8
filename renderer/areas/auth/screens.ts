import { screen } from '#ui/shell/screen';

/** What everybody sets for themselves: a view of the administrators', and a page inside the roles' frames. */
export const settingsScreens = {
  settings: screen(() => import('./settings/AdminSettingsView').then(m => m.AdminSettingsView)),
  userSettings: screen(() => import('./settings/UserSettingsPage').then(m => m.UserSettingsPage)),
};
