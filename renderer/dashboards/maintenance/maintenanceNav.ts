import { isCateringRequestsOn } from '#core/access/facilityRequests';
import type { ShellNavItem } from '#ui/shell/navItems';

interface MaintenanceNavItem extends ShellNavItem {
  /** Only for a supervisor, or only for technicians. */
  for?: 'supervisor' | 'technician';
  needsCatering?: boolean;
}

// The workshop's own record says who is a supervisor, not the screens of a role.
const entry = (
  id: string,
  label: string,
  icon: string,
  more: Partial<MaintenanceNavItem> = {},
): MaintenanceNavItem => ({ id, label, icon: `${icon}.svg`, ungated: true, ...more });

export const MAINTENANCE_NAV_ITEMS: readonly MaintenanceNavItem[] = [
  entry('dashboard', 'Dashboard', 'dashboard-square-01', { for: 'supervisor' }),
  // The same place: technicians begin with their own jobs.
  entry('dashboard', 'My Jobs', 'dashboard-square-01', { for: 'technician' }),
  entry('requests', 'Work Requests', 'mt-requests'),
  entry('inspections', 'Inspections', 'mt-requests'),
  entry('procurement', 'Procurement', 'mt-requests'),
  entry('workorders', 'Work Orders', 'mt-requests'),
  entry('assets', 'Assets', 'mt-requests'),
  entry('servicing', 'Servicing', 'mt-requests'),
  entry('parts', 'Parts Store', 'mt-requests'),
  entry('facility-requests', 'Facility Requests', 'mt-requests', { needsCatering: true }),
  entry('reports', 'Reports', 'analytics-02', { for: 'supervisor' }),
];

export const maintenanceEntries = (isSupervisor: boolean): ShellNavItem[] =>
  MAINTENANCE_NAV_ITEMS.filter(
    item =>
      (item.for === undefined || (item.for === 'supervisor') === isSupervisor) &&
      (!item.needsCatering || isCateringRequestsOn()),
  );
