import type { ViewName } from './views';

/** One entry of a dashboard's sidebar; with `ViewName`, a mistyped identifier does not compile. */
export interface ShellNavItem<Id extends string = string> {
  /** Page identifier: reported on selection, checked for access, and looked up for its facility feature. */
  id: Id;
  label: string;
  icon: string;
  iconActive?: string;
  hidden?: boolean;
  /** Shown without the screen check. */
  ungated?: boolean;
  /** Indented under the entry above it. */
  sub?: boolean;
  taskBadge?: boolean;
  badge?: number;
  badgeTitle?: string;
}

export const ADMIN_NAV_ITEMS: readonly ShellNavItem<ViewName>[] = [
  {
    id: 'dashboard',
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
  },
  { id: 'patients', label: 'Patients', icon: 'patient.svg' },
  { id: 'emergency', label: 'Emergency', icon: 'Hospital.svg' },
  { id: 'beds', label: 'Beds & Wards', icon: 'hospital-bed-02-alt1.svg' },
  { id: 'icuAdmissions', label: 'ICU & HDU', icon: 'hospital-bed-02-alt2.svg' },
  { id: 'wardStaffing', label: 'Ward Staffing', icon: 'Staff-Management.svg', sub: true },
  { id: 'appointments', label: 'Appointments', icon: 'calendar-02.svg' },
  { id: 'registry', label: 'Birth/Child Management', icon: 'birth-management.svg' },
  { id: 'deceased', label: 'Deceased Management', icon: 'deceased-management.svg' },
  { id: 'staff', label: 'Staff Management', icon: 'Staff-Management.svg' },
  { id: 'patientAccess', label: 'Patient Access', icon: 'patient.svg', sub: true },
  { id: 'billing', label: 'Billing & Finance', icon: 'invoice-02.svg' },
  { id: 'drugMaster', label: 'Drug Master', icon: 'clinical-library-dark.svg' },
  { id: 'departments', label: 'Departments', icon: 'departement.svg' },
  { id: 'approvals', label: 'Approvals', icon: 'mt-approvals.svg' },
  { id: 'facility-requests', label: 'Facility Requests', icon: 'mt-requests.svg' },
  { id: 'operatingTheatres', label: 'Operating Theatres', icon: 'hospital-bed-02-alt2.svg' },
  { id: 'externalDiagnostics', label: 'External Diagnostics', icon: 'Microscope.svg' },
  { id: 'referrals', label: 'Referrals', icon: 'referral.svg' },
  { id: 'researchDashboard', label: 'Research', icon: 'Flask.svg' },
  { id: 'reports', label: 'Reports & Analytics', icon: 'analytics-02.svg' },
  { id: 'audit', label: 'Audit Logs/Conflicts', icon: 'detective.svg' },
  { id: 'formBuilder', label: 'Form Builder', icon: 'Notepad.svg' },
  { id: 'clinical-library', label: 'Clinical Library', icon: 'clinical-library-dark.svg' },
  { id: 'prnIntervalReview', label: 'PRN Interval Review', icon: 'clinical-library-dark.svg' },
  { id: 'tasks', label: 'Task Management', icon: 'calendar-02.svg' },
  { id: 'myShifts', label: 'My Shifts', icon: 'calendar-02.svg' },
  { id: 'myAssignedDocuments', label: 'My Assigned Documents', icon: 'invoice-02.svg' },
  { id: 'documentUpload', label: 'Document Upload', icon: 'invoice-02.svg' },
  { id: 'levelAuthority', label: 'Level Authority', icon: 'analytics-02.svg' },
];
