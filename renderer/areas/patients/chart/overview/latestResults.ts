import { asText, type Fields, firstOf } from '#core/kit/answers';
import { type DateValue, parseMoment, toIsoDay } from '#core/kit/dates';
import { labResultFlag } from '../../timeline/labFlags';
import { newestFirst } from '../chartDates';

const MOST = 6;

export const resultTimeOf = (result: Fields): string =>
  asText(firstOf(result.resultedAt, result.resultDate, result.date, result.createdAt));

const rankOf = (result: Fields) => {
  const { critical, abnormal } = labResultFlag(result);
  return critical ? 2 : abnormal ? 1 : 0;
};

/** The results of the newest day, what is abnormal first. Only normal ones are ever left out. */
export function latestResults(results: readonly Fields[]): { shown: Fields[]; hidden: number } {
  const dayOf = (result: Fields) => {
    const time = parseMoment(resultTimeOf(result) as DateValue);
    return time ? toIsoDay(time) : '';
  };
  const sorted = newestFirst(results, resultTimeOf);
  const ofDay = sorted.filter(result => dayOf(result) === dayOf(sorted[0]!));
  const ranked = ofDay.toSorted((a, b) => rankOf(b) - rankOf(a));
  const shown = ranked.filter((result, at) => at < MOST || rankOf(result) > 0);
  return { shown, hidden: ranked.length - shown.length };
}
