import type { ShellNavItem } from '#ui/shell/navItems';
import type { ViewName } from '#ui/shell/views';
import { homeEntry } from '../homeEntry';

/** The nurse's sidebar, in the order of a shift. */
export const nurseNav: ShellNavItem<ViewName>[] = [
  homeEntry,
  { id: 'patients', label: 'Patients', icon: 'patient.svg' },
  { id: 'emergency', label: 'Emergency', icon: 'Hospital.svg' },
  { id: 'medications', label: 'Medications', icon: 'streamline-plump_pharmacy.svg', ungated: true },
  { id: 'tasks', label: 'Tasks', icon: 'mt-requests.svg', taskBadge: true },
  { id: 'beds', label: 'Beds', icon: 'hospital-bed-02-alt1.svg' },
  { id: 'icuAdmissions', label: 'ICU & HDU', icon: 'hospital-bed-02-alt2.svg' },
  { id: 'wardStaffing', label: 'Ward Staffing', icon: 'Staff-Management.svg', ungated: true },
  { id: 'transfusions', label: 'Blood Transfusions', icon: 'Microscope.svg', ungated: true },
  { id: 'theatrePreparation', label: 'Theatre Preparation', icon: 'hospital-bed-02-alt2.svg', ungated: true },
  { id: 'departmentWorkspace', label: 'My Department', icon: 'departement.svg', ungated: true },
  { id: 'birth-child', label: 'Births & Children', icon: 'birth-management.svg' },
  { id: 'deceased', label: 'Deceased', icon: 'deceased-management.svg' },
  { id: 'commandCentre', label: 'Command Centre', icon: 'analytics-02.svg', ungated: true },
  { id: 'rosterBoard', label: 'Roster Board', icon: 'calendar-02.svg', ungated: true },
  { id: 'myShifts', label: 'My Shifts', icon: 'calendar-02.svg', ungated: true },
  { id: 'wardMeals', label: 'Ward Meals', icon: 'invoice-02.svg', ungated: true },
  { id: 'documentUpload', label: 'Document Upload', icon: 'invoice-02.svg', ungated: true },
];
