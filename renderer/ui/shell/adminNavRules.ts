import { FACILITY_ADMINS, holdsRole, normalizeUserRoles } from '#core/kit/roles';

/** The parts of a user record that decide what the sidebar offers. */
export interface RoleHolder {
  role?: unknown;
  roles?: unknown;
}

/** Everything that the administrators' sidebar depends on, read once for each drawing. */
export interface AdminNavFacts {
  user: RoleHolder;
  facilityId: string | null | undefined;
  facilityType: string;
  birthManagement: boolean;
  deathManagement: boolean;
  prnReview: boolean;
  research: boolean;
  facilityRequests: boolean;
  documentUpload: boolean;
  /** Something was shared with them. */
  sharedDocuments: boolean;
  myShifts: boolean;
  canAccessScreen: (id: string) => boolean;
  isFeatureVisible: (feature: string, fallback: boolean) => boolean;
}

const hasRole = (user: RoleHolder, ...names: string[]) =>
  normalizeUserRoles(user).some(name => names.includes(name));

export const isReceptionist = (user: RoleHolder) => hasRole(user, 'receptionist');
/** Only the list of roles makes a platform administrator, never the single one. */
export const isPlatformAdmin = (user: RoleHolder) =>
  Array.isArray(user.roles) && hasRole({ roles: user.roles }, 'platform admin');
export const isPostmortemAdmin = (user: RoleHolder) => hasRole(user, 'admin', 'super admin');
export const canUseMyShiftsPage = (user: RoleHolder) =>
  hasRole(user, 'receptionist', 'billing officer', 'support staff');
export const hasResearchRole = (user: RoleHolder) =>
  hasRole(user, 'principal investigator', 'research coordinator', 'sub investigator', 'data officer');

/** Only administrators can be chosen to approve purchases; a second role beside that takes nothing away. */
const neverApproves = (user: RoleHolder) =>
  canUseMyShiftsPage(user) && !holdsRole(user, [...FACILITY_ADMINS, 'platform admin']);

const RECEPTION_NEVER = new Set([
  'icuAdmissions',
  'patientAccess',
  'wardStaffing',
  'departments',
  'operatingTheatres',
  'reports',
  'audit',
  'formBuilder',
]);

/** Whether the administrators' sidebar offers an entry; the first rule that decides holds. */
export function showsAdminEntry(id: string, facts: AdminNavFacts): boolean {
  const platform = isPlatformAdmin(facts.user);
  const reception = isReceptionist(facts.user);
  const clinic = facts.facilityType === 'clinic';
  if (platform && !facts.facilityId) return id === 'levelAuthority';

  switch (id) {
    case 'myAssignedDocuments':
      return reception || facts.sharedDocuments;
    case 'myShifts':
      return facts.myShifts;
    case 'documentUpload':
      return facts.documentUpload;
    case 'levelAuthority':
      return platform;
    case 'researchDashboard':
      return facts.research;
    case 'prnIntervalReview':
      return facts.prnReview;
    case 'facility-requests':
      return facts.facilityRequests;
    case 'approvals':
      return !reception && !neverApproves(facts.user) && facts.isFeatureVisible('maintenance', !clinic);
    case 'registry':
      // Whatever the facility's modules say: its view opens only while births are registered here.
      if (!facts.birthManagement || !facts.isFeatureVisible('registry', true)) return false;
      break;
    case 'deceased':
      if (!facts.deathManagement) return false;
      break;
  }
  if (reception && RECEPTION_NEVER.has(id)) return false;
  if (!facts.canAccessScreen(id)) return false;

  const wards = !clinic || facts.birthManagement;
  if (id === 'beds' || id === 'wardStaffing') return facts.isFeatureVisible('beds', wards);
  if (id === 'icuAdmissions') return facts.isFeatureVisible('ipd', wards);
  if (id === 'operatingTheatres') return facts.isFeatureVisible('operating_theatres', wards);
  return true;
}
