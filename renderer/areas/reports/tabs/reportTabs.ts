/*
 * Lists the tabs of the reports page and decides which of them are shown. The overview is imported
 * directly; the others go through tab(), which makes a screen loaded on demand and also notes its
 * loader. The notes are filled while REPORT_TABS is built, so loadTabsAhead can later fetch the
 * same modules.
 */
import type { ComponentType } from 'react';
import { isFeatureVisible } from '#core/access/features';
import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/facilityContext';
import { screen } from '#ui/shell/screen';
import { OverviewTab } from './OverviewTab';
import type { ReportTabProps } from './reportTabProps';

interface ReportTab {
  id: string;
  label: string;
  Body: ComponentType<ReportTabProps>;
  /** Left out where the facility has nothing of it. */
  isShown?: () => boolean;
}

/**
 * Has to stand before REPORT_TABS, whose entries add to it as they are made. Hidden tabs are in it
 * too.
 */
const loads: (() => Promise<unknown>)[] = [];

const tab = (load: () => Promise<ComponentType<ReportTabProps>>) => {
  loads.push(load);
  return screen(load);
};

/** Fetches the other tabs once the first one stands, so that each opens at once, also without a connection. */
export function loadTabsAhead(): () => void {
  // Waits until the browser is idle, so that the fetching does not compete with the first tab.
  const waiting = requestIdleCallback(async () => {
    // One after the other, in the order of the tabs. A failed fetch is swallowed so that the rest
    // still get their turn.
    for (const load of loads) await load().catch(() => {});
  });
  // Stops the fetching only while it has not begun; a loop already running goes on to its end.
  return () => cancelIdleCallback(waiting);
}

/** The tabs of the page in their order. The first one comes with it. */
export const REPORT_TABS: readonly ReportTab[] = [
  { id: 'overview', label: 'Overview', Body: OverviewTab },
  { id: 'capacity', label: 'Capacity', Body: tab(() => import('./CapacityTab').then(m => m.CapacityTab)) },
  { id: 'flow', label: 'Flow', Body: tab(() => import('./FlowTab').then(m => m.FlowTab)) },
  { id: 'clinical', label: 'Clinical', Body: tab(() => import('./ClinicalTab').then(m => m.ClinicalTab)) },
  {
    id: 'workforce',
    label: 'Workforce',
    Body: tab(() => import('./WorkforceTab').then(m => m.WorkforceTab)),
  },
  {
    id: 'registry',
    label: 'Registry',
    Body: tab(() => import('./RegistryTab').then(m => m.RegistryTab)),
    // Either of the two is enough for the tab.
    isShown: () => isBirthManagementEnabled() || isDeathManagementEnabled(),
  },
  {
    id: 'maternity',
    label: 'Maternity',
    Body: tab(() => import('./MaternityReportTab').then(m => m.MaternityReportTab)),
  },
  {
    id: 'departments',
    label: 'Departments',
    Body: tab(() => import('./DepartmentsReportTab').then(m => m.DepartmentsReportTab)),
  },
  {
    id: 'referrals',
    label: 'Referrals',
    Body: tab(() => import('./ReferralsReportTab').then(m => m.ReferralsReportTab)),
  },
  {
    id: 'forms',
    label: 'Forms',
    Body: tab(() => import('./FacilityFormsReportTab').then(m => m.FacilityFormsReportTab)),
    isShown: () => isFeatureVisible('forms.custom'),
  },
  {
    id: 'financial',
    label: 'Financial',
    Body: tab(() => import('./FinancialReportTab').then(m => m.FinancialReportTab)),
  },
  {
    id: 'facility',
    label: 'Facility Reports',
    Body: tab(() => import('./FacilityReportsTab').then(m => m.FacilityReportsTab)),
  },
];

/**
 * Asked at each call, not once at loading. A tab without isShown counts as shown, and a false
 * stays false because ?? replaces only null and undefined.
 */
export const visibleTabs = () => REPORT_TABS.filter(({ isShown }) => isShown?.() ?? true);
