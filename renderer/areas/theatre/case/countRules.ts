import { formatClock } from '#core/display/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import type { SurgicalCount } from '../services/theatreRecords';
import { latestCounts } from '../shared/caseRules';
import { COUNT_PHASES } from '../vocabulary';

export const NO_COUNT = {
  phase: null as string | null,
  countType: null as string | null,
  initialCount: '' as number | '',
  addedCount: 0 as number | '',
  finalCount: '' as number | '',
  discrepancy: '',
};
export type CountForm = typeof NO_COUNT;

export function checkCount({ phase, countType, initialCount, finalCount }: CountForm): Problems<CountForm> {
  return {
    ...(!phase && { phase: 'Please choose.' }),
    ...(!countType && { countType: 'Please choose.' }),
    ...(initialCount === '' && { initialCount: 'How many at the start?' }),
    ...(finalCount === '' && { finalCount: 'How many now?' }),
  };
}

/** What is sent: whether the numbers fit is worked out here, and kept with them. */
export function countBody({ discrepancy, ...form }: CountForm, recordedAt = new Date().toISOString()) {
  const [initialCount, addedCount, finalCount] = [form.initialCount, form.addedCount, form.finalCount].map(
    Number,
  );
  const isCorrect = finalCount === initialCount! + addedCount!;
  const { phase, countType } = form;
  return {
    ...{ phase, countType, initialCount, addedCount, finalCount, isCorrect },
    ...(!isCorrect && { discrepancy: discrepancy.trim() }),
    recordedAt,
  };
}

/** What the team counted last of this type, and whether what was typed now is the same. */
export function lastCountText(counts: readonly SurgicalCount[], { countType, initialCount }: CountForm) {
  const last = latestCounts(counts).find(each => each.countType === countType);
  if (last?.finalCount === undefined) return undefined;
  const { finalCount, recordedAt, phase } = last;
  const text = `Last count: ${finalCount} (${COUNT_PHASES.label(phase)}, ${formatClock(recordedAt)})`;
  const missing = initialCount === '' ? 0 : finalCount - initialCount;
  const differs =
    missing === 0 ? '' : missing > 0 ? `${missing} fewer than then` : `${-missing} more than then`;
  return { text, differs };
}
