import { type CohortDefinition, isSameDefinition } from '../services/cohortCriteria';
import type { CohortRun, Count, Trial } from '../services/researchRecords';

/** How wide a step of the funnel is drawn, in per cent; one whose number is withheld tells nothing by its width. */
export function barWidth(step: Count | undefined, base: Count | undefined): number {
  if (!step || step.count === null) return 4;
  return Math.min(100, Math.max(2, (100 * step.count) / (base?.count || 1)));
}

interface Cohort {
  trial: Trial;
  definition: CohortDefinition;
  /** What was counted last, and of which definition. */
  run: { result: CohortRun; of: CohortDefinition } | undefined;
}

/** Why the matches can't be sent to screening: the server takes those of the approved version, and no others. */
export function sendingBlocked({ trial, definition, run }: Cohort): string | undefined {
  const { criteria, approvedCriteria, status } = trial;
  if (!criteria || criteria._id !== approvedCriteria?._id) return 'Approve this criteria version first';
  if (!isSameDefinition(definition, criteria.definition))
    return 'The criteria shown here are not saved: save and approve them, or open the trial again';
  if (status !== 'recruiting') return 'The trial must be recruiting';
  if (!run?.result.identitiesReleasable || !isSameDefinition(run.of, criteria.definition))
    return 'Run the approved criteria first; the cohort must reach the minimum';
  return undefined;
}
