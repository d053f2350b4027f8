import { facilityClock } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import type { Problems } from '#ui/dialogs/useDraft';
import { judgedCounts, MISCOUNTED } from '../services/surgicalCounts';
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
  /** Fewer than before, and nothing is missing: somebody had counted or typed wrongly. */
  wasMiscounted: false,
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

const numbersOf = (form: CountForm) => ({
  initialCount: Number(form.initialCount),
  addedCount: Number(form.addedCount),
  finalCount: Number(form.finalCount),
});

/** What has to be there by what the team has counted of this type before, and what was counted last. */
const lastOf = (counts: readonly SurgicalCount[], { countType }: CountForm) =>
  latestCounts(counts).find(({ count }) => count.countType === countType);

/** How many fewer there are in all than were there before; 0 where as many or more are. */
export function fewerThanBefore(counts: readonly SurgicalCount[], form: CountForm): number {
  const last = lastOf(counts, form);
  if (last?.due === undefined || form.initialCount === '') return 0;
  const { initialCount, addedCount } = numbersOf(form);
  return Math.max(0, Math.max(last.due, last.count.finalCount ?? 0) - initialCount - addedCount);
}

/** "1 missing", by these numbers and by those before them; empty where all fits. */
export function gapOf(counts: readonly SurgicalCount[], form: CountForm): string {
  const now = { ...countBody([], form), _id: 'now', recordedAt: '9999' } as unknown as SurgicalCount;
  return judgedCounts([...counts, { ...now, discrepancy: form.wasMiscounted ? MISCOUNTED : '' }]).at(-1)!.gap;
}

/** Whoever counts again has seen the earlier counts: theirs is newer, whatever the clocks of two devices say. */
const timeAfter = (counts: readonly SurgicalCount[]): string => {
  const earlier = counts.map(({ recordedAt }) => Date.parse(recordedAt) || 0);
  return new Date(Math.max(serverNow().getTime(), ...earlier.map(time => time + 1))).toISOString();
};

/** What is sent: whether the numbers fit, also with those before them, is worked out here and kept with them. */
export function countBody(counts: readonly SurgicalCount[], form: CountForm, recordedAt = timeAfter(counts)) {
  const numbers = numbersOf(form);
  const fewer = fewerThanBefore(counts, form);
  const isMiscounted = fewer > 0 && form.wasMiscounted;
  const isCorrect =
    numbers.finalCount === numbers.initialCount + numbers.addedCount && (fewer === 0 || isMiscounted);
  const discrepancy = [isMiscounted && MISCOUNTED, form.discrepancy.trim()].filter(Boolean).join(': ');
  const { phase, countType } = form;
  return {
    phase,
    countType,
    ...numbers,
    isCorrect,
    ...((!isCorrect || isMiscounted) && { discrepancy }),
    recordedAt,
  };
}

/** What the team counted last of this type, and whether what was typed now is the same. */
export function lastCountText(counts: readonly SurgicalCount[], form: CountForm, zone?: string) {
  const last = lastOf(counts, form);
  if (last?.count.finalCount === undefined) return undefined;
  const { finalCount, recordedAt, phase } = last.count;
  const found = last.gap ? `${finalCount}, ${last.gap}` : finalCount;
  const fewer = fewerThanBefore(counts, form);
  return {
    text: `Last count: ${found} (${COUNT_PHASES.label(phase)}, ${facilityClock(recordedAt, zone)})`,
    differs: fewer > 0 ? `${fewer} fewer than there were` : '',
  };
}
