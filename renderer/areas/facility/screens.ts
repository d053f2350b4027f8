import { screen } from '#ui/shell/screen';

export const facilityScreens = {
  requests: screen(() =>
    import('./requests/FacilityRequestsPage').then(module => module.FacilityRequestsPage),
  ),
};
