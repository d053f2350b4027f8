import type { ShellNavItem } from '#ui/shell/navItems';

/** The imaging department's sidebar: what is asked, when it is done, where its report goes. */
export const RADIOLOGY_NAV_ITEMS: ShellNavItem[] = [
  { id: 'imaging-requests', label: 'Imaging Requests', icon: 'patient.svg' },
  { id: 'appointments', label: 'Appointments', icon: 'calendar-02.svg' },
  { id: 'result-dispatch', label: 'Results Dispatch', icon: 'analytics-02.svg' },
  { id: 'tasks', label: 'Tasks', icon: 'Notepad.svg', taskBadge: true },
  { id: 'myShifts', label: 'My Shifts', icon: 'calendar-02.svg' },
  { id: 'facility-requests', label: 'Facility Requests', icon: 'mt-requests.svg' },
];
