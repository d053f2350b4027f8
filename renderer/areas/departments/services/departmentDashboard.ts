import { desktopBridge } from '#core/bridge/bridge';
import { keptItem } from '#core/cache/keptItem';
import { listen } from '#core/events/windowEvents';
import { isRecord } from '#core/kit/answers';
import { clearScopedSession, copySessionToScope, getCurrentUser } from '#core/session/sessionStore';

/** The session scope of the department dashboard, a page of its own. */
export const DEPARTMENT_DASHBOARD_SCOPE = 'department';

const RETURN_ROLES = ['doctor', 'nurse', 'admin'] as const;
export type ReturnRole = (typeof RETURN_ROLES)[number];
const isReturnRole = (role: unknown): role is ReturnRole => RETURN_ROLES.some(each => each === role);

const returnRole = keptItem('velto_department_dashboard_return', stored =>
  isReturnRole(stored) ? stored : undefined,
);

interface Target {
  userId?: string;
  departmentId?: string;
  tab?: string;
}
const stored = keptItem('velto_department_target', (value): Target => (isRecord(value) ? value : {}));

/** Only one's own: somebody else may have signed in at this computer since. */
const ownTarget = (): Target => {
  const target = stored.read();
  return target.userId === getCurrentUser()?.id ? target : {};
};

/** The department that opens next, also on another page, and the tab that its first screen takes. */
export const departmentTargetStore = {
  read: (): string | undefined => ownTarget().departmentId,
  set: (departmentId?: string, tab?: string): void => {
    stored.write({ userId: getCurrentUser()?.id, departmentId, tab });
  },
  /** Handed out once, to whoever asks first. */
  takeTab: (): string | undefined => {
    const { tab, ...target } = ownTarget();
    if (tab) stored.write(target);
    return tab;
  },
  clear: stored.remove,
};

export const isDesktopDashboardAvailable = (): boolean => Boolean(desktopBridge()?.dashboard);

/** Opens the dashboard of departments, which later returns to the one given. */
export function openDepartmentDashboard(from: string, departmentId?: string, tab?: string): boolean {
  const bridge = desktopBridge();
  if (!bridge?.dashboard || !isReturnRole(from)) return false;
  returnRole.write(from);
  departmentTargetStore.set(departmentId, tab);
  copySessionToScope(DEPARTMENT_DASHBOARD_SCOPE);
  void bridge.dashboard.switch('department');
  return true;
}

export const readDepartmentDashboardReturn = (): ReturnRole | undefined => returnRole.read();
export const clearDepartmentDashboardReturn = (): void => returnRole.remove();

/** Back to where the dashboard was opened; no session stays behind for whoever opens it next. */
export function returnFromDepartmentDashboard(): boolean {
  const bridge = desktopBridge();
  const role = readDepartmentDashboardReturn();
  if (!bridge?.dashboard || !role) return false;
  clearDepartmentDashboardReturn();
  copySessionToScope(role);
  clearScopedSession(DEPARTMENT_DASHBOARD_SCOPE);
  // Administrators work on the page on which they sign in.
  void bridge.dashboard.switch(role === 'admin' ? 'admin-auth' : role);
  return true;
}

// Whoever signs out here leaves the dashboard that they came from, too: the next person must not find it open.
listen('velto:logout', () => {
  const role = readDepartmentDashboardReturn();
  if (role) clearScopedSession(role);
  clearDepartmentDashboardReturn();
});
