import type { ShellNavItem } from '#ui/shell/navItems';
import { homeEntry } from '../homeEntry';

const entry = (id: string, label: string, icon: string): ShellNavItem => ({ id, label, icon });

/** The pharmacy's sidebar: first what waits at the counter, then the shelves, then everything around them. */
export const PHARMACY_NAV_PAGES: ShellNavItem[] = [
  homeEntry,
  entry('prescriptions', 'Prescriptions', 'Notepad.svg'),
  entry('dispensing-queue', 'Dispensing', 'streamline-plump_pharmacy.svg'),
  entry('referrals', 'Referrals', 'referral.svg'),
  entry('stock', 'Stock', 'clinical-library-dark.svg'),
  entry('ward-stock', 'Ward Stock', 'hospital-bed-02-alt1.svg'),
  entry('warehouse', 'Warehouse', 'departement.svg'),
  entry('controlled-drugs', 'Controlled Drugs', 'detective.svg'),
  entry('compounding', 'Compounding', 'Flask.svg'),
  entry('stewardship', 'Stewardship', 'mt-approvals.svg'),
  entry('medication-issues', 'Medication Issues', 'Microscope.svg'),
  entry('billing', 'Billing', 'invoice-02.svg'),
  entry('reports', 'Reports', 'analytics-02.svg'),
  entry('pharmacy-tasks', 'Tasks', 'mt-requests.svg'),
  entry('calendar', 'Calendar', 'calendar-02.svg'),
  entry('myShifts', 'My Shifts', 'calendar-02.svg'),
];
