import { isFeatureVisible, refreshFacilityFeatures } from '#core/access/features';
import { getCurrentUser, getFacilityId, getStoredFacilityFeatures } from '#core/session/sessionStore';
import { researchService } from './researchService';

/** Whether this facility takes part in studies, and whether new patients are asked about them. */
export interface ResearchContext {
  active: boolean;
  askAtRegistration: boolean;
}

export const NO_RESEARCH: ResearchContext = { active: false, askAtRegistration: false };

let known: { facility: string; context: Promise<ResearchContext> } | undefined;

/**
 * Asked once a facility, for all screens of the page together; a failure is asked again by the next one. Nothing while
 * it can't be known.
 */
export async function answeredContext(): Promise<ResearchContext | undefined> {
  const facility = getFacilityId() ?? '';
  if (!facility || !getCurrentUser()) return undefined;
  // Right after a start nobody knows yet what the facility has, and its server would refuse.
  if (known?.facility !== facility && !getStoredFacilityFeatures()) await refreshFacilityFeatures();
  if (facility !== getFacilityId()) return undefined;
  if (!isFeatureVisible('research', true)) return NO_RESEARCH;
  if (known?.facility !== facility) {
    const context = researchService.context();
    const mine = { facility, context };
    known = mine;
    context.catch(() => {
      if (known === mine) known = undefined;
    });
  }
  const answer = await known.context.catch(() => undefined);
  return facility === getFacilityId() ? answer : undefined;
}

export const researchContext = async (): Promise<ResearchContext> => (await answeredContext()) ?? NO_RESEARCH;
