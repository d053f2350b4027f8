/*
 * Ties each catering screen to its entry in the view table and turns the options of a visit into
 * props. The home screen is also fetched as soon as this module loads; a failure there is
 * swallowed, as it is only a head start.
 */
import { asText } from '#core/kit/answers';
import { given, type ViewTable, view } from '#ui/shell/viewTable';
import { cateringScreens } from './screens';

// Everybody begins on it, so it comes while they are still being signed in.
import('./today/CateringHome').catch(() => {});

export const views: ViewTable = {
  today: view(cateringScreens.today),
  statements: view(cateringScreens.statements),
  menu: view(cateringScreens.menu),
  requests: view(cateringScreens.requests, {
    // An absent or empty request becomes undefined, so the page sees one form of nothing asked.
    props: context => ({ requestId: asText(given(context, 'requests')?.request) || undefined }),
    fresh: context => given(context, 'requests')?.request,
  }),
  stock: view(cateringScreens.stock),
  reports: view(cateringScreens.reports, {
    props: context => ({ report: asText(given(context, 'reports')?.report) || undefined }),
  }),
  settings: view(cateringScreens.settings, {
    props: context => ({
      onUserUpdate: context.onUserUpdate,
      initialTab: asText(given(context, 'settings')?.tab) || undefined,
    }),
    fresh: context => given(context, 'settings')?.tab,
    toggle: true,
  }),
};
