import type { LabResult } from '#areas/laboratory/services/labResult';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { newestFirst } from '../../services/recordDates';
import { resultRank } from '../../shared/results/resultTexts';

const MOST = 6;

/** The results of the newest day, what is abnormal first. Only normal ones are ever left out. */
export function latestResults(results: readonly LabResult[]): { shown: LabResult[]; hidden: number } {
  const dayOf = ({ resultedAt }: LabResult) => {
    const time = parseMoment(resultedAt);
    return time ? toIsoDay(time) : '';
  };
  const sorted = newestFirst(results, result => result.resultedAt);
  const ofDay = sorted.filter(result => dayOf(result) === dayOf(sorted[0]!));
  const ranked = ofDay.toSorted((a, b) => resultRank(b) - resultRank(a));
  const shown = ranked.filter((result, at) => at < MOST || resultRank(result) > 0);
  return { shown, hidden: ranked.length - shown.length };
}
