import { createContext, useContext } from 'react';
import type { ResearchProfile } from '../services/researchRecords';
import type { ResearchRight } from '../services/researchRules';

/** Until the server has said who this is. */
export const NOBODY: ResearchProfile = { can: {}, memberships: [], userId: '', threshold: 10 };

/** Who works on the research page; its frame loads it before any view is shown. */
export const ResearchProfileContext = createContext<ResearchProfile>(NOBODY);

/** The signed-in person's part in research: `can('editStudies')` as their server says. */
export function useResearch() {
  const me = useContext(ResearchProfileContext);
  return { me, can: (right: ResearchRight): boolean => me.can[right] === true };
}
