import type { ShellNavItem } from '#ui/shell/navItems';

interface CateringNavItem extends ShellNavItem {
  supervisorOnly?: boolean;
}

// The kitchen's own record says who is a supervisor, not the screens of a role.
const entry = (id: string, label: string, icon: string, supervisorOnly = false): CateringNavItem => ({
  id,
  label,
  icon: `${icon}.svg`,
  supervisorOnly,
  ungated: true,
});

export const CATERING_NAV_ITEMS: readonly CateringNavItem[] = [
  entry('today', 'Today', 'dashboard-square-01'),
  entry('statements', 'Bed Statements', 'invoice-02'),
  entry('menu', 'Menu', 'calendar-02'),
  entry('requests', 'Requests', 'mt-requests'),
  entry('stock', 'Stock', 'clinical-library-dark'),
  entry('facility-requests', 'Facility Requests', 'mt-requests'),
  entry('reports', 'Reports', 'analytics-02', true),
];

export const cateringEntries = (isSupervisor: boolean): ShellNavItem[] =>
  CATERING_NAV_ITEMS.filter(({ supervisorOnly }) => isSupervisor || !supervisorOnly);
