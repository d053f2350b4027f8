import type { ShellNavItem } from '#ui/shell/navItems';
import type { ViewName } from '#ui/shell/views';
import { homeEntry } from '../homeEntry';

/** The doctor's sidebar, in the order of a working day. */
export const doctorNav: ShellNavItem<ViewName>[] = [
  homeEntry,
  { id: 'patients', label: 'Patients', icon: 'patient.svg' },
  { id: 'emergency', label: 'Emergency', icon: 'Hospital.svg' },
  { id: 'appointments', label: 'Appointments', icon: 'calendar-02.svg' },
  { id: 'orders', label: 'Orders', icon: 'clinical-library-dark.svg' },
  { id: 'tasks', label: 'Tasks', icon: 'mt-requests.svg', taskBadge: true },
  { id: 'icuRounds', label: 'ICU & HDU Rounds', icon: 'hospital-bed-02-alt1.svg' },
  { id: 'beds', label: 'Beds & Wards', icon: 'hospital-bed-02-alt2.svg' },
  { id: 'theatreBookings', label: 'Theatre Bookings', icon: 'mt-approvals.svg' },
  { id: 'referrals', label: 'Referrals', icon: 'referral.svg' },
  { id: 'departmentWorkspace', label: 'My Department', icon: 'departement.svg' },
  { id: 'birth-child-management', label: 'Birth/Child Management', icon: 'birth-management.svg' },
  { id: 'postmortem', label: 'Post-mortem', icon: 'deceased-management.svg' },
  { id: 'calendar', label: 'Calendar', icon: 'calendar-02.svg', ungated: true },
  { id: 'documentUpload', label: 'Document Upload', icon: 'invoice-02.svg', ungated: true },
  { id: 'researchDashboard', label: 'Research', icon: 'Flask.svg' },
];
