import { canSeeFacilityRequests } from '#core/access/facilityRequests';
import { isFeatureVisible } from '#core/access/features';
import { keptItem } from '#core/cache/keptItem';
import { getFacilityId } from '#core/session/sessionStore';
import { canUseMyShiftsPage, hasResearchRole, type RoleHolder } from './adminNavRules';
import { openResearchDashboard } from './researchHandover';

interface Grants {
  has: (resource: string, action: string) => boolean;
}

interface ResearchAnswer {
  facility: string;
  active: boolean;
}

/** Kept from one start to the next: an entry that comes late pushes those below it away from under the pointer. */
const lastAnswer = keptItem('velto_research_answer', stored => stored as ResearchAnswer | null | undefined);
let researchAnswer = lastAnswer.read();

/** Whether this facility takes part in a study, as far as the last answer says. */
export const isResearchActive = (): boolean =>
  researchAnswer?.active === true &&
  researchAnswer.facility === getFacilityId() &&
  isFeatureVisible('research', true);

/** The research subsystem tells here what its server has answered. */
export function provideResearchContext(active: boolean): void {
  const before = isResearchActive();
  researchAnswer = { facility: getFacilityId() ?? '', active };
  lastAnswer.write(researchAnswer);
  // The event asks for the next answer: one that says nothing new must not raise it.
  if (isResearchActive() !== before) window.dispatchEvent(new Event('velto:features-changed'));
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
