import { desktopBridge } from '#core/bridge/bridge';
import { asText, firstOf, idOf, nameIn } from '#core/kit/answers';
import {
  clearScopedSession,
  copySessionToScope,
  type FacilityRecord,
  getFacilityId,
  getFacilityType,
  hasSessionIn,
  type SessionScope,
} from '#core/session/sessionStore';
import { clearResearchReturnDashboard, RESEARCH_SCOPE } from '#ui/shell/researchHandover';

/** The dashboard page of a role or a facility, and the scope in which that page keeps its session. */
export interface DashboardRoute {
  scope: SessionScope;
  window: string;
}

const to = (page: SessionScope): DashboardRoute => ({ scope: page, window: page });

const rolesOfPages: Partial<Record<SessionScope, string>> = {
  doctor: 'doctor',
  pharmacy: 'pharmacist senior_pharmacist pharmacy_technician pharmacy_assistant pharmacy',
  laboratory:
    'lab_technician lab_tech lab_scientist pathologist phlebotomist lab_receptionist laboratory_receptionist lab_admin laboratory laboratorist surveillance_service',
  nurse: 'nurse head_nurse registered_nurse',
  radiology: 'radiologist radiographer radiology_technician radiology',
  department: 'department_admin',
  catering: 'catering_supervisor catering_staff',
  maintenance: 'maintenance_supervisor maintenance_technician',
  research: 'principal_investigator research_coordinator sub_investigator data_officer',
};

/** Where each role works; a role that is not listed stays with the administrators' views. */
export const ROLE_DASHBOARD_ROUTES: ReadonlyMap<string, DashboardRoute> = new Map(
  Object.entries(rolesOfPages).flatMap(([page, roles]) =>
    roles.split(' ').map((role): [string, DashboardRoute] => [role, to(page as SessionScope)]),
  ),
);

/** Facilities whose staff work on a page of their own, whatever their role. */
export const FACILITY_TYPE_DASHBOARD_MAP: ReadonlyMap<string, DashboardRoute> = new Map([
  ['pharmacy', to('pharmacy')],
]);

/** "Head Nurse", "head-nurse" and " HEAD NURSE " are all `head_nurse`. */
export const normaliseRoleName = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

interface RoleHolder {
  role?: unknown;
  roles?: unknown;
}

/** A user's normalised roles in their order, each once. */
export function orderedRolesOf(user: RoleHolder): string[] {
  const all = [user.role, ...(Array.isArray(user.roles) ? user.roles : [])];
  const names = all.map(role => normaliseRoleName(nameIn(role)));
  return [...new Set(names)].filter(Boolean);
}

interface SwitchOptions {
  /** They were at work already, and go on where they were. */
  resumes?: boolean;
}

/** Opens another dashboard as the person who is signed in here; false when no host can do it. */
export function switchDashboard(
  { scope, window: page }: DashboardRoute,
  { resumes = false }: SwitchOptions = {},
): boolean {
  const dashboard = desktopBridge()?.dashboard;
  if (!dashboard) return false;
  if (!resumes || !hasSessionIn(scope)) copySessionToScope(scope);
  // They come from no other dashboard: one that somebody left open earlier is not theirs.
  if (scope === RESEARCH_SCOPE) clearResearchReturnDashboard();
  // This page is replaced while the answer is on its way.
  dashboard.switch(page)?.catch(() => {});
  return true;
}

export function routeUserToRoleDashboard(user: RoleHolder, options?: SwitchOptions): boolean {
  const route = orderedRolesOf(user)
    .map(role => ROLE_DASHBOARD_ROUTES.get(role))
    .find(Boolean);
  return route !== undefined && switchDashboard(route, options);
}

/** The sign-in page keeps who has no page of their own, such as the front desk, with the administrators' views. */
export const routeToMainPage = (): boolean => switchDashboard({ scope: 'admin', window: 'admin-auth' });

export const organizationTypeOf = (facility: FacilityRecord): string =>
  asText(firstOf(facility.organizationType, facility.type, facility.facilityType)).toLowerCase();

/** Opens the page of the facility's type, for facilities that have one. */
export function routeFacilityTypeDashboard(
  facilities?: FacilityRecord[],
  { allowStoredFallback = true, ...options }: SwitchOptions & { allowStoredFallback?: boolean } = {},
): boolean {
  const facilityId = getFacilityId();
  const listed = facilityId
    ? facilities?.find(each => [each._id, each.id, each.facilityId].some(id => idOf(id) === facilityId))
    : undefined;
  const stored = allowStoredFallback ? getFacilityType()?.toLowerCase() : undefined;
  const route = FACILITY_TYPE_DASHBOARD_MAP.get((listed && organizationTypeOf(listed)) || stored || '');
  return route !== undefined && switchDashboard(route, options);
}

/** Goes back to the sign-in page for everybody; false where no host can show it. */
export function leaveForSignIn(): boolean {
  // It would take up the session it still holds, and send the person straight back.
  clearScopedSession('admin');
  const dashboard = desktopBridge()?.dashboard;
  if (!dashboard) return false;
  dashboard.switch('admin-auth')?.catch(() => {});
  return true;
}
