import { screen } from '#ui/shell/screen';

export const facilityScreens = {
  settings: screen(() => import('./settings/AdminSettingsPage').then(module => module.AdminSettingsPage)),
  requests: screen(() =>
    import('./requests/FacilityRequestsPage').then(module => module.FacilityRequestsPage),
  ),
};
