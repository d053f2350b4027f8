import { given, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { pharmacyScreens } from './screens';
import type { StockHubTab } from './stock/stockTabs';

declare module '#ui/shell/views' {
  interface Views {
    prescriptions: { tab?: string };
    'dispensing-queue': { tab?: 'queue' | 'owings' };
    'pharmacy-tasks': object;
    stock: { tab?: StockHubTab };
    'patient-profile': { patientId: string; returnTo?: 'dashboard' | 'prescriptions' };
  }
}

// Everybody begins on it, so it comes while they are still being signed in.
import('./home/PharmacyHome').catch(() => {});

export const views: ViewTable = {
  dashboard: view(pharmacyScreens.home),
  prescriptions: view(pharmacyScreens.prescriptions, {
    props: context => ({ initialTab: given(context, 'prescriptions')?.tab }),
    fresh: visits('prescriptions'),
    afresh: options => Boolean(options?.tab),
  }),
  'dispensing-queue': view(pharmacyScreens.dispensing, {
    props: context => ({ initialTab: given(context, 'dispensing-queue')?.tab }),
    fresh: visits('dispensing-queue'),
    afresh: options => Boolean(options?.tab),
  }),
  referrals: view(pharmacyScreens.referrals),
  stock: view(pharmacyScreens.stock, {
    props: context => ({ initialTab: given(context, 'stock')?.tab }),
    fresh: visits('stock'),
    afresh: options => Boolean(options?.tab),
  }),
  'ward-stock': view(pharmacyScreens.wardStock),
  warehouse: view(pharmacyScreens.warehouse),
  'pharmacy-tasks': view(pharmacyScreens.tasks),
  'controlled-drugs': view(pharmacyScreens.controlledDrugs),
  compounding: view(pharmacyScreens.compounding),
  stewardship: view(pharmacyScreens.stewardship),
  'medication-issues': view(pharmacyScreens.medicationIssues),
  'patient-profile': view(pharmacyScreens.patientProfile, {
    props: context => ({ ...given(context, 'patient-profile') }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => given(context, 'patient-profile')?.patientId,
    keep: (options, former) => options ?? former,
  }),
  // Its entry in the sidebar leads back from an open invoice to the list.
  billing: view(pharmacyScreens.billing, { fresh: visits('billing'), afresh: () => true }),
  'new-sale': view(pharmacyScreens.newSale, { toggle: true }),
  reports: view(pharmacyScreens.reports),
  settings: view(pharmacyScreens.settings, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
  calendar: view(pharmacyScreens.calendar, { toggle: true }),
  emailSettings: view(pharmacyScreens.emailSettings, { toggle: true }),
};
