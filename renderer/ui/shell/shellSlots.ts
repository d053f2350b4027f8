import { canSeeFacilityRequests } from '#core/access/facilityRequests';
import { canUseMyShiftsPage, hasResearchRole, type RoleHolder } from './adminNavRules';
import { openResearchDashboard } from './researchHandover';

interface Grants {
  has: (resource: string, action: string) => boolean;
}

let researchActive = false;

/** The research subsystem tells here whether this facility takes part in a study. */
export function provideResearchContext(active: boolean): void {
  researchActive = active;
  window.dispatchEvent(new Event('velto:features-changed'));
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
    researchActive && (hasResearchRole(user) || grants.has('research_study', 'read')),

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
