/*
 * Registers the catering screens and the nurses' ward meals screen with the shell. An entry says
 * which area it is for and how to import its page, so a page's code loads when its open function
 * runs and not with this module. Where a page takes a starting point, props reads it from the
 * context's options for that view and turns it into the page's own props.
 */
import { IconInbox, IconPackages, IconSoup, IconToolsKitchen2 } from '@tabler/icons-react';
import { isCateringRequestsOn } from '#core/access/facilityRequests';
import { hasWards } from '#core/access/features';
import { asText, type Fields } from '#core/kit/answers';
import { areaViews, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    today: NoOptions;
    statements: NoOptions;
    menu: NoOptions;
    requests: Fields;
    wardMeals: NoOptions;
  }
}

export const views = areaViews({
  today: {
    label: 'Today',
    icon: 'dashboard-square-01.svg',
    for: ['catering'],
    open: () => import('./today/CateringHome').then(m => m.CateringHome),
    early: true,
  },
  statements: {
    label: 'Bed Statements',
    icon: 'invoice-02.svg',
    for: ['catering'],
    open: () => import('./statements/BedStatementsPage').then(m => m.BedStatementsPage),
  },
  menu: {
    label: 'Menu',
    icon: IconToolsKitchen2,
    for: ['catering'],
    open: () => import('./menu/CateringMenuPage').then(m => m.CateringMenuPage),
  },
  requests: {
    label: 'Requests',
    icon: IconInbox,
    for: ['catering'],
    open: () => import('./requests/CateringRequestsDesk').then(m => m.CateringRequestsDesk),
    // asText gives text and the || turns an empty one into undefined, so the desk gets no
    // requestId at all instead of an empty one.
    props: context => ({ requestId: asText(given(context, 'requests')?.request) || undefined }),
    fresh: context => given(context, 'requests')?.request,
  },
  stock: {
    label: 'Stock',
    icon: IconPackages,
    ungated: true,
    for: ['catering'],
    open: () => import('./stock/CateringStock').then(m => m.CateringStock),
  },
  reports: {
    label: 'Reports',
    icon: 'analytics-02.svg',
    ungated: true,
    for: ['catering'],
    open: () => import('./reports/CateringReportsPage').then(m => m.CateringReportsPage),
    props: context => ({ report: asText(given(context, 'reports')?.report) || undefined }),
  },
  settings: {
    for: ['catering'],
    open: () => import('./setup/CateringSettingsPage').then(m => m.CateringSettingsPage),
    props: context => ({
      onUserUpdate: context.onUserUpdate,
      initialTab: asText(given(context, 'settings')?.tab) || undefined,
    }),
    fresh: context => given(context, 'settings')?.tab,
    toggle: true,
  },
  wardMeals: {
    label: 'Ward Meals',
    icon: IconSoup,
    for: ['nurse'],
    // A function, so both switches are read when it is called and not when the module loads. Wards
    // alone are not enough: catering requests must be on too.
    offered: () => hasWards() && isCateringRequestsOn(),
    open: () => import('./ward-meals/WardMealsPage').then(m => m.WardMealsPage),
  },
});
