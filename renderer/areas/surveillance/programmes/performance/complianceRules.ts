/*
 * Turns loosely shaped answers about facilities into one summary, and settles how coverage and
 * programme status are judged. Both summary readers find the record that holds the counts, then
 * let countsIn look up each count under its possible names. Missing counts stay undefined when
 * none of the three states is told, so callers can tell unknown from zero.
 */
import { asNumber, expectAnswer, type Fields, inside, isRecord } from '#core/kit/answers';
import type { ProgrammePerformanceRecord } from '../../services/surveillanceProgramme';
import type { Freshness } from '../../vocabulary';

export type FacilityCoverageSummary = Partial<Record<Freshness | 'total', number>>;

type Names = Record<keyof FacilityCoverageSummary, readonly string[]>;
/**
 * Order matters: the first name that holds a number wins. The two tables differ in which name they
 * try first.
 */
const OF_COVERAGE: Names = {
  total: ['totalFacilities', 'total'],
  fresh: ['syncedFacilities', 'fresh', 'reporting'],
  stale: ['staleFacilities', 'stale'],
  offline: ['offlineFacilities', 'offline'],
};
const OF_FRESHNESS: Names = {
  total: ['total', 'totalFacilities'],
  fresh: ['fresh', 'syncedFacilities', 'reporting'],
  stale: ['stale', 'staleFacilities'],
  offline: ['offline', 'offlineFacilities'],
};

/** What a server leaves out beside other counts is none; where it tells none of them nobody knows. */
function countsIn(summary: Fields, names: Names, total?: number): FacilityCoverageSummary {
  // Names whose value is no number are passed over; a 0 is a number and ends the search.
  const count = (name: keyof FacilityCoverageSummary) =>
    names[name].map(each => asNumber(summary[each])).find(value => value !== undefined);
  const [fresh, stale, offline] = [count('fresh'), count('stale'), count('offline')];
  // With fresh 97 and stale 15, a missing offline becomes 0; with only a total, all three stay
  // undefined.
  const none = (fresh ?? stale ?? offline) === undefined ? undefined : 0;
  return {
    total: count('total') ?? total,
    fresh: fresh ?? none,
    stale: stale ?? none,
    offline: offline ?? none,
  };
}

/**
 * The outermost summary is preferred, then one inside data, then data itself.
 */
const summaryIn = (answer: Fields): Fields | undefined =>
  [answer.summary, inside(answer.data).summary, answer.data].find(isRecord);

/**
 * Counts may also lie at the top of the answer, hence the last fallback.
 */
export const coverageSummary = (answer: unknown): FacilityCoverageSummary =>
  countsIn(summaryIn(inside(expectAnswer(answer))) ?? inside(answer), OF_COVERAGE);
export const freshnessSummary = (answer: unknown): FacilityCoverageSummary =>
  countsIn(summaryIn(inside(answer)) ?? {}, OF_FRESHNESS, asNumber(inside(answer).total));

/** The share that is drawn: never below nothing or above all. */
export const coveragePercent = (percent: number | undefined): number =>
  Math.max(0, Math.min(100, percent ?? 0));
/**
 * Expects a share already limited by coveragePercent.
 */
export const coverageColor = (percent: number): string =>
  percent >= 80 ? '#10B981' : percent >= 60 ? '#F59E0B' : '#EF4444';

/**
 * An empty status counts as normal here, for the label and the filter alike.
 */
export const statusOfProgramme = ({ performanceStatus }: ProgrammePerformanceRecord): string =>
  performanceStatus || 'normal';
/** A state of the server that no filter names is listed under all of them only. */
export const programmesOf = (programmes: readonly ProgrammePerformanceRecord[], status: string) =>
  programmes.filter(programme => status === 'all' || statusOfProgramme(programme) === status);
