/*
 * Maps each imaging screen to a dynamic import of its section, so the section's module is fetched
 * only when its loader is called.
 */
import { screen } from '#ui/shell/screen';

export const imagingScreens = {
  requests: screen(() => import('./requests/ImagingRequestsSection').then(m => m.ImagingRequestsSection)),
  appointments: screen(() => import('./appointments/AppointmentsSection').then(m => m.AppointmentsSection)),
  results: screen(() => import('./results/ResultsDispatchSection').then(m => m.ResultsDispatchSection)),
  settings: screen(() => import('./RadiologySettingsSection').then(m => m.RadiologySettingsSection)),
};
