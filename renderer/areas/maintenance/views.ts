import {
  IconCalendarRepeat,
  IconClipboardCheck,
  IconEngine,
  IconInbox,
  IconPackages,
  IconShoppingCart,
  IconTool,
} from '@tabler/icons-react';
import { asText } from '#core/kit/answers';
import { areaViews, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    approvals: NoOptions;
    assets: NoOptions;
    inspections: NoOptions;
    parts: NoOptions;
    procurement: NoOptions;
    servicing: { assetId?: string };
    workorders: NoOptions;
  }
}

export const views = areaViews({
  approvals: {
    label: 'Approvals',
    icon: 'mt-approvals.svg',
    for: ['admin'],
    open: () => import('./procurement/MaintenanceApprovalsPage').then(m => m.MaintenanceApprovalsPage),
  },
  dashboard: {
    label: 'Dashboard',
    icon: 'dashboard-square-01.svg',
    for: ['maintenance'],
    open: () => import('./home/MaintenanceHomePage').then(m => m.MaintenanceHomePage),
    early: true,
  },
  requests: {
    label: 'Work Requests',
    icon: IconInbox,
    for: ['maintenance'],
    open: () => import('./requests/WorkRequestsPage').then(m => m.WorkRequestsPage),
  },
  inspections: {
    label: 'Inspections',
    icon: IconClipboardCheck,
    for: ['maintenance'],
    open: () => import('./inspections/InspectionsPage').then(m => m.InspectionsPage),
  },
  procurement: {
    label: 'Procurement',
    icon: IconShoppingCart,
    for: ['maintenance'],
    open: () => import('./procurement/ProcurementPage').then(m => m.ProcurementPage),
  },
  workorders: {
    label: 'Work Orders',
    icon: IconTool,
    for: ['maintenance'],
    open: () => import('./jobs/WorkOrdersPage').then(m => m.WorkOrdersPage),
  },
  assets: {
    label: 'Assets',
    icon: IconEngine,
    for: ['maintenance'],
    open: () => import('./assets/AssetsPage').then(m => m.AssetsPage),
  },
  servicing: {
    label: 'Servicing',
    icon: IconCalendarRepeat,
    for: ['maintenance'],
    open: () => import('./servicing/ServicingPage').then(m => m.ServicingPage),
    props: context => ({ assetId: asText(given(context, 'servicing')?.assetId) || undefined }),
  },
  parts: {
    label: 'Parts Store',
    icon: IconPackages,
    for: ['maintenance'],
    open: () => import('./store/PartsStorePage').then(m => m.PartsStorePage),
  },
  reports: {
    label: 'Reports',
    icon: 'analytics-02.svg',
    ungated: true,
    for: ['maintenance'],
    open: () => import('./reports/MaintenanceReportsPage').then(m => m.MaintenanceReportsPage),
    props: context => ({ report: asText(given(context, 'reports')?.report) || undefined }),
  },
  settings: {
    for: ['maintenance'],
    open: () => import('./setup/MaintenanceSettingsPage').then(m => m.MaintenanceSettingsPage),
    props: context => ({
      onUserUpdate: context.onUserUpdate,
      initialTab: asText(given(context, 'settings')?.tab) || undefined,
    }),
    fresh: context => given(context, 'settings')?.tab,
    toggle: true,
  },
});
