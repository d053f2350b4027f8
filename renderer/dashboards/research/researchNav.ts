import type { ResearchRight } from '#areas/research/services/researchRules';
import type { AreaFile } from '#ui/shell/areaViews';
import type { ViewName } from '#ui/shell/views';
import { dashboardViews } from '#ui/shell/viewTable';

/** The views of the research dashboard, and the order of its sidebar. */
export const researchViews = dashboardViews(
  'research',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=research' }),
  ['dashboard', 'trials', 'cohort', 'pipeline', 'consent', 'exports', 'audit'],
);

/** Who gets an entry: the research profile decides, not the screens of a role. */
const RIGHTS: Partial<Record<ViewName, ResearchRight>> = {
  cohort: 'runCohorts',
  pipeline: 'readCandidates',
  consent: 'readConsent',
  exports: 'readExports',
  audit: 'readAudit',
};

export const RESEARCH_NAV_ITEMS = researchViews.entries.map(entry => ({
  ...entry,
  can: RIGHTS[entry.id] ?? 'readStudies',
}));
