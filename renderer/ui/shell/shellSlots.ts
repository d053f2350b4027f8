import { canSeeFacilityRequests } from '#core/access/facilityRequests';
import { getFacilityId } from '#core/session/sessionStore';
import { canUseMyShiftsPage, hasResearchRole, type RoleHolder } from './adminNavRules';
import { openResearchDashboard } from './researchHandover';

interface Grants {
  has: (resource: string, action: string) => boolean;
}

/** The last facility on this device that took part in a study. */
const RESEARCH_KEY = 'velto_research_facility';
let researchActive: boolean | undefined;

/** Until the subsystem has told, what held last: an entry that comes late pushes the others away from under the pointer. */
function isResearchActive(): boolean {
  if (researchActive !== undefined) return researchActive;
  try {
    const known = localStorage.getItem(RESEARCH_KEY);
    return known !== null && known === getFacilityId();
  } catch {
    return false;
  }
}

/** The research subsystem tells here whether this facility takes part in a study. */
export function provideResearchContext(active: boolean): void {
  const before = isResearchActive();
  researchActive = active;
  try {
    const facilityId = getFacilityId();
    if (active && facilityId) localStorage.setItem(RESEARCH_KEY, facilityId);
    else if (!active) localStorage.removeItem(RESEARCH_KEY);
  } catch {
    // The entry then comes late.
  }
  if (active !== before) window.dispatchEvent(new Event('velto:features-changed'));
}

function detailsOf(data: unknown): Record<string, unknown> {
  if (typeof data === 'object' && data) return data as Record<string, unknown>;
  try {
    const parsed: unknown = JSON.parse(String(data));
    return typeof parsed === 'object' && parsed ? (parsed as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}

/** What the administrators' frame asks about modules that have pages of their own. */
export const facilityModules = {
  showsResearch: (user: RoleHolder, grants: Grants) =>
    isResearchActive() && (hasResearchRole(user) || grants.has('research_study', 'read')),

  showsMyShifts: canUseMyShiftsPage,

  showsFacilityRequests: canSeeFacilityRequests,

  /** Opens the research dashboard, which later returns to the one given. */
  openResearch: openResearchDashboard,

  /** The autopsy that a notification speaks of, or nothing. */
  postmortemOf(notification: Record<string, unknown>): string | null {
    const details = detailsOf(notification.data);
    if (String(details.subtype ?? '').startsWith('postmortem_') && details.postmortemId) {
      return String(details.postmortemId);
    }
    const related = notification.relatedEntityType === 'Postmortem' ? notification.relatedEntityId : null;
    return related ? String(related) : null;
  },
};
