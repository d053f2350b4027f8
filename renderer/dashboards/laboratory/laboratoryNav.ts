import type { ShellNavItem } from '#ui/shell/navItems';
import { homeEntry } from '../homeEntry';

const RECEPTION = ['dashboard', 'incoming-requests', 'sample-collections', 'labPatients', 'labCalendar'];

/** What is left of it for whoever only takes requests and samples in. */
export const receptionOf = (entries: readonly ShellNavItem[]): ShellNavItem[] =>
  entries.filter(({ id }) => RECEPTION.includes(id));

/** The laboratory's sidebar, in the order in which a sample goes through it. */
export const laboratoryNav = (pending: number, awaiting: number): ShellNavItem[] => [
  homeEntry,
  {
    id: 'incoming-requests',
    label: 'Test requests',
    icon: 'Notepad.svg',
    ungated: true,
    badge: pending,
    badgeTitle: pending === 1 ? '1 request waits for approval' : `${pending} requests wait for approval`,
  },
  {
    id: 'sample-collections',
    label: 'Sample collections',
    icon: 'Flask.svg',
    ungated: true,
    badge: awaiting,
    badgeTitle: awaiting === 1 ? '1 sample to collect' : `${awaiting} samples to collect`,
  },
  { id: 'results-dispatch', label: 'Results dispatch', icon: 'referral.svg', ungated: true },
  { id: 'labPatients', label: 'Patients', icon: 'patient.svg', ungated: true },
  { id: 'bloodBank', label: 'Blood bank', icon: 'droplet.svg', ungated: true },
  { id: 'labEquipment', label: 'Equipment & tests', icon: 'Microscope.svg', ungated: true },
  { id: 'qualityControl', label: 'Quality control', icon: 'mt-approvals.svg', ungated: true },
  { id: 'labInventory', label: 'Inventory', icon: 'clinical-library-dark.svg', ungated: true },
  { id: 'labStaff', label: 'Staff', icon: 'Staff-Management.svg', ungated: true },
  { id: 'labCalendar', label: 'Calendar', icon: 'calendar-02.svg', ungated: true },
  { id: 'labAnalytics', label: 'Analytics', icon: 'analytics-02.svg', ungated: true },
  { id: 'labBilling', label: 'Billing', icon: 'invoice-02.svg', ungated: true },
];
