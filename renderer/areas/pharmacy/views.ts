/*
 * Registers the screens of the pharmacy area, together with two that are for admins, and declares
 * which options some of them take. Each entry of the table pairs a name with whom it is for and
 * with a function that imports its page, so the import starts when that function runs and not when
 * this table is read. Options reach a page through props, which asks the context for them under
 * the view's own name. Some entries also work out from the options whether to start afresh, or
 * which options to hold on to.
 */
import {
  IconAlertTriangle,
  IconBuildingWarehouse,
  IconCalendarTime,
  IconChecklist,
  IconHourglass,
  IconPackages,
  IconPill,
} from '@tabler/icons-react';
import { areaViews, given } from '#ui/shell/areaViews';
import type { StockHubTab } from './stock/stockTabs';

/**
 * Merges into the shell's Views interface, so that the compiler knows these names and what each
 * may be opened with. A key here has to be spelled like its entry in the table below and like the
 * name handed to given.
 */
declare module '#ui/shell/views' {
  interface Views {
    compounding: NoOptions;
    'controlled-drugs': NoOptions;
    'dispensing-queue': { tab?: 'queue' | 'owings' | 'history' };
    drugMaster: NoOptions;
    'medication-issues': NoOptions;
    'new-sale': NoOptions;
    'patient-profile': { patientId: string; returnTo?: 'dashboard' | 'prescriptions' };
    'pharmacy-tasks': NoOptions;
    /**
     * Takes whatever string it is given, while the tabs of stock and of the dispensing queue are
     * closed lists in which a misspelt tab does not compile.
     */
    prescriptions: { tab?: string };
    prnIntervalReview: NoOptions;
    stewardship: NoOptions;
    stock: { tab?: StockHubTab };
    'ward-stock': NoOptions;
    warehouse: NoOptions;
  }
}

/**
 * An icon is either a component or the name of an image file. The entries patient-profile,
 * new-sale, settings and emailSettings have neither label nor icon. Each open picks one named
 * export out of the imported module, so renaming a page's export means changing it here too.
 */
export const views = areaViews({
  drugMaster: {
    label: 'Drug Master',
    icon: IconPill,
    for: ['admin'],
    open: () => import('./medicines/DrugMasterPage').then(m => m.DrugMasterPage),
  },
  prnIntervalReview: {
    label: 'PRN Interval Review',
    icon: IconHourglass,
    for: ['admin'],
    open: () => import('./medicines/PrnIntervalReview').then(m => m.PrnIntervalReview),
  },
  dashboard: {
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    for: ['pharmacy'],
    open: () => import('./home/PharmacyHome').then(m => m.PharmacyHome),
    early: true,
  },
  prescriptions: {
    label: 'Prescriptions',
    icon: 'Notepad.svg',
    for: ['pharmacy'],
    open: () => import('./prescriptions/PrescriptionsPage').then(m => m.PrescriptionsPage),
    // Without options initialTab is undefined, and the page has to begin with a tab of its own.
    props: context => ({ initialTab: given(context, 'prescriptions')?.tab }),
    // { tab: 'x' } gives true; no options, an empty object or an empty tab give false.
    afresh: options => Boolean(options?.tab),
  },
  'dispensing-queue': {
    label: 'Dispensing',
    icon: 'streamline-plump_pharmacy.svg',
    for: ['pharmacy'],
    open: () => import('./dispensing/DispensingHub').then(m => m.DispensingHub),
    props: context => ({ initialTab: given(context, 'dispensing-queue')?.tab }),
    afresh: options => Boolean(options?.tab),
  },
  referrals: {
    label: 'Referrals',
    icon: 'referral.svg',
    for: ['pharmacy'],
    open: () => import('./referrals/PharmacyReferralsPage').then(m => m.PharmacyReferralsPage),
  },
  stock: {
    label: 'Stock',
    icon: IconPackages,
    for: ['pharmacy'],
    open: () => import('./stock/StockHub').then(m => m.StockHub),
    props: context => ({ initialTab: given(context, 'stock')?.tab }),
    afresh: options => Boolean(options?.tab),
  },
  'ward-stock': {
    label: 'Ward Stock',
    icon: 'hospital-bed-02-alt1.svg',
    for: ['pharmacy'],
    open: () => import('./ward-supply/WardStockPage').then(m => m.WardStockPage),
  },
  warehouse: {
    label: 'Warehouse',
    icon: IconBuildingWarehouse,
    for: ['pharmacy'],
    open: () => import('./warehouse/WarehousePage').then(m => m.WarehousePage),
  },
  'pharmacy-tasks': {
    label: 'Tasks',
    icon: IconChecklist,
    for: ['pharmacy'],
    open: () => import('./duties/PharmacyTasksPage').then(m => m.PharmacyTasksPage),
  },
  'controlled-drugs': {
    label: 'Controlled Drugs',
    icon: 'detective.svg',
    for: ['pharmacy'],
    open: () => import('./controlled-drugs/ControlledDrugsHub').then(m => m.ControlledDrugsHub),
  },
  compounding: {
    label: 'Compounding',
    icon: 'Flask.svg',
    for: ['pharmacy'],
    open: () => import('./compounding/CompoundingHub').then(m => m.CompoundingHub),
  },
  stewardship: {
    label: 'Stewardship',
    icon: 'mt-approvals.svg',
    for: ['pharmacy'],
    open: () =>
      import('./stewardship/AntimicrobialStewardshipPage').then(m => m.AntimicrobialStewardshipPage),
  },
  'medication-issues': {
    label: 'Medication Issues',
    icon: IconAlertTriangle,
    for: ['pharmacy'],
    open: () => import('./safety/MedicationSafetyPage').then(m => m.MedicationSafetyPage),
  },
  'patient-profile': {
    for: ['pharmacy'],
    open: () => import('./safety/PatientMedicationProfile').then(m => m.PatientMedicationProfile),
    // Copies patientId and returnTo into the props. Spreading undefined adds nothing, so without
    // options the page gets an empty object and no patient.
    props: context => ({ ...given(context, 'patient-profile') }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => given(context, 'patient-profile')?.patientId,
    // Without new options the former ones stay: after patient A, opening with undefined still
    // means A. New options replace the whole object and are not merged, so a returnTo given with A
    // is gone once B is opened without one.
    keep: (options, former) => options ?? former,
  },
  // Its entry in the sidebar leads back from an open invoice to the list.
  billing: {
    label: 'Billing',
    icon: 'invoice-02.svg',
    for: ['pharmacy'],
    open: () => import('./money/PharmacyBillingPage').then(m => m.PharmacyBillingPage),
    // Does not look at the options, unlike the entries with tabs, because the way back to the list
    // has to work without any.
    afresh: () => true,
  },
  'new-sale': {
    for: ['pharmacy'],
    open: () => import('./money/NewSaleScreen').then(m => m.NewSaleScreen),
    toggle: true,
  },
  reports: {
    label: 'Reports',
    icon: 'analytics-02.svg',
    for: ['pharmacy'],
    open: () => import('./reports/PharmacyReportsPage').then(m => m.PharmacyReportsPage),
  },
  settings: {
    for: ['pharmacy'],
    open: () => import('./settings/PharmacySettingsPage').then(m => m.PharmacySettingsPage),
    // Comes from the context itself and not through given, as it is a callback and no option of
    // this view.
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  },
  calendar: {
    label: 'Calendar',
    icon: IconCalendarTime,
    for: ['pharmacy'],
    open: () => import('./calendar/PharmacyCalendar').then(m => m.PharmacyCalendar),
    toggle: true,
  },
  emailSettings: {
    for: ['pharmacy'],
    open: () => import('./emails/PharmacyEmailSettingsPage').then(m => m.PharmacyEmailSettingsPage),
    toggle: true,
  },
});
