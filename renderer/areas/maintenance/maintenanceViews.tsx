/*
 * Maps each view name of this area to its screen and, for a few of them, turns what was handed to
 * the view into props or a value for `fresh`. The first page's module is requested as soon as this
 * one is evaluated, and a failed request is swallowed there.
 */
import { asText } from '#core/kit/answers';
import { given, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { maintenanceScreens } from './screens';

// Everybody begins on it, so it comes while they are still being signed in.
import('./home/MaintenanceHomePage').catch(() => {});

export const views: ViewTable = {
  dashboard: view(maintenanceScreens.home),
  requests: view(maintenanceScreens.requests),
  inspections: view(maintenanceScreens.inspections),
  procurement: view(maintenanceScreens.procurement),
  workorders: view(maintenanceScreens.workOrders),
  assets: view(maintenanceScreens.assets),
  servicing: view(maintenanceScreens.servicing, {
    // An absent or empty asset id ends as undefined, so the screen never gets an empty text as its
    // id.
    props: context => ({ assetId: asText(given(context, 'servicing')?.assetId) || undefined }),
    fresh: visits('servicing'),
  }),
  parts: view(maintenanceScreens.parts),
  reports: view(maintenanceScreens.reports, {
    props: context => ({ report: asText(given(context, 'reports')?.report) || undefined }),
  }),
  settings: view(maintenanceScreens.settings, {
    props: context => ({
      onUserUpdate: context.onUserUpdate,
      initialTab: asText(given(context, 'settings')?.tab) || undefined,
    }),
    fresh: context => given(context, 'settings')?.tab,
    toggle: true,
  }),
};
