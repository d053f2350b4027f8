import type { ResearchRight } from '#areas/research/services/researchRules';
import type { ShellNavItem } from '#ui/shell/navItems';

interface ResearchNavItem extends ShellNavItem {
  /** Who gets the entry. */
  can: ResearchRight;
}

const entry = (id: string, label: string, icon: string, can: ResearchRight): ResearchNavItem => ({
  id,
  label,
  icon: `${icon}.svg`,
  can,
  // The research profile decides, not the screens of a role.
  ungated: true,
});

export const RESEARCH_NAV_ITEMS = [
  entry('dashboard', 'Home', 'dashboard-square-01', 'readStudies'),
  entry('trials', 'Trials', 'Flask', 'readStudies'),
  entry('cohort', 'Cohort builder', 'analytics-02', 'runCohorts'),
  entry('pipeline', 'Recruitment pipeline', 'referral', 'readCandidates'),
  entry('consent', 'Consent', 'mt-approvals', 'readConsent'),
  entry('exports', 'Exports', 'invoice-02', 'readExports'),
  entry('audit', 'Audit log', 'detective', 'readAudit'),
];
