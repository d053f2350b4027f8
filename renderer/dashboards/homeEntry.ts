import type { ShellNavItem } from '#ui/shell/navItems';

/** The first entry of every role's sidebar. */
export const homeEntry: ShellNavItem<'dashboard'> = {
  id: 'dashboard',
  label: 'Dashboard',
  icon: 'dashboard-square-01-dark.svg',
  iconActive: 'dashboard-square-01.svg',
  ungated: true,
};
