/*
 * Ties the names of views to the imaging screens and declares two of those names, with their
 * fields, in the shell's `Views`; `dashboard` and `imaging-requests` share one and the same view
 * object.
 */
import type { Fields } from '#core/kit/answers';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { imagingScreens } from './imaging/screens';

declare module '#ui/shell/views' {
  interface Views {
    'imaging-requests': Fields;
    'result-dispatch': Fields;
  }
}

const requests = view(imagingScreens.requests);

export const views: ViewTable = {
  // Whoever is led home finds the worklist.
  dashboard: requests,
  'imaging-requests': requests,
  appointments: view(imagingScreens.appointments),
  'result-dispatch': view(imagingScreens.results),
  settings: view(imagingScreens.settings, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
};
