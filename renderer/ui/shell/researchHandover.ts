import { desktopBridge } from '#core/bridge/bridge';
import { listen } from '#core/events/windowEvents';
import { clearScopedSession, copySessionToScope } from '#core/session/sessionStore';

export type ResearchReturn = 'doctor' | 'admin';

/** The research page's name, which is also the word of its session. */
export const RESEARCH_SCOPE = 'research';
const KEY = 'velto_research_dashboard_return';

/** The dashboard from which somebody has come over to research, or null. */
export function getResearchReturnDashboard(): ResearchReturn | null {
  try {
    const stored = localStorage.getItem(KEY);
    return stored === 'doctor' || stored === 'admin' ? stored : null;
  } catch {
    return null;
  }
}

export function clearResearchReturnDashboard(): void {
  try {
    localStorage.removeItem(KEY);
  } catch {
    // Where nothing can be stored, nothing is left behind.
  }
}

/** Opens the research page with the session of now; false outside the desktop host. */
export function openResearchDashboard(from: string): boolean {
  const bridge = desktopBridge();
  if (!bridge?.dashboard || (from !== 'doctor' && from !== 'admin')) return false;
  try {
    localStorage.setItem(KEY, from);
  } catch {
    // Only the way back is missing then.
  }
  copySessionToScope(RESEARCH_SCOPE);
  void bridge.dashboard.switch(RESEARCH_SCOPE);
  return true;
}

/** Goes back to where somebody came from; no copy of their session stays on the research page. */
export function returnFromResearchDashboard(): boolean {
  const bridge = desktopBridge();
  const back = getResearchReturnDashboard();
  if (!bridge?.dashboard || !back) return false;
  clearResearchReturnDashboard();
  copySessionToScope(back);
  clearScopedSession(RESEARCH_SCOPE);
  void bridge.dashboard.switch(back);
  return true;
}

// Whoever signs out here leaves the dashboard that they came from, too: the next person must not find it open.
listen('velto:logout', () => {
  const back = getResearchReturnDashboard();
  if (back) clearScopedSession(back);
  clearResearchReturnDashboard();
});
