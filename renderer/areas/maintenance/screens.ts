import './views';
import { screen } from '#ui/shell/screen';

/** The workshop's screens, and the approvals of administrators. */
export const maintenanceScreens = {
  home: screen(() => import('./home/MaintenanceHomePage').then(module => module.MaintenanceHomePage)),
  requests: screen(() => import('./requests/WorkRequestsPage').then(module => module.WorkRequestsPage)),
  inspections: screen(() => import('./inspections/InspectionsPage').then(module => module.InspectionsPage)),
  procurement: screen(() => import('./procurement/ProcurementPage').then(module => module.ProcurementPage)),
  workOrders: screen(() => import('./jobs/WorkOrdersPage').then(module => module.WorkOrdersPage)),
  assets: screen(() => import('./assets/AssetsPage').then(module => module.AssetsPage)),
  servicing: screen(() => import('./servicing/ServicingPage').then(module => module.ServicingPage)),
  parts: screen(() => import('./store/PartsStorePage').then(module => module.PartsStorePage)),
  reports: screen(() =>
    import('./reports/MaintenanceReportsPage').then(module => module.MaintenanceReportsPage),
  ),
  settings: screen(() =>
    import('./setup/MaintenanceSettingsPage').then(module => module.MaintenanceSettingsPage),
  ),
  approvals: screen(() =>
    import('./procurement/MaintenanceApprovalsPage').then(module => module.MaintenanceApprovalsPage),
  ),
};
