import { lengthText } from '#core/display/lengths';
import type { Fields } from '#core/kit/answers';
import type { ReportTone } from '../shared/AnalyticsKpiTile';
import type { ReportThresholds } from '../shared/reportThresholds';
import { numberOf } from './trendRows';

interface Standing {
  tone: ReportTone;
  /** How the figure stands to the person's own limits, in words. */
  state: string;
  limits: number[];
}

/** Too much is bad: the limit from which somebody has to act, and the mark before it. */
function highIsBad(
  value: number,
  [warn, alert]: readonly [warn: number, alert: number],
  unit: string,
  { word = 'limit', isBeyond = value >= alert } = {},
): Standing {
  const limits = [warn, alert];
  if (isBeyond) return { tone: 'alert', state: `Above the ${word} of ${alert} ${unit}`, limits };
  if (value >= warn) return { tone: 'warn', state: `Above the warning mark of ${warn} ${unit}`, limits };
  return { tone: 'good', state: `Below the warning mark of ${warn} ${unit}`, limits };
}

/** Little is bad. */
function lowIsBad(value: number, good: number, warn: number): Standing {
  const limits = [warn, good];
  if (value >= good) return { tone: 'good', state: `Good: ${good} % or more`, limits };
  if (value >= warn) return { tone: 'default', state: `Below the good mark of ${good} %`, limits };
  return { tone: 'warn', state: `Below the warning mark of ${warn} %`, limits };
}

/** How each figure of the overview stands to its limits. */
export const standings = {
  occupancy: (value: number, { bedOccupancyEscalate, bedOccupancyWarn }: ReportThresholds) =>
    highIsBad(value, [bedOccupancyWarn, bedOccupancyEscalate], '%'),
  emergencyWait: (value: number, { edWaitTargetMinutes, edWaitWarnMinutes }: ReportThresholds) =>
    highIsBad(value, [edWaitWarnMinutes, edWaitTargetMinutes], 'min', {
      // Whoever waits just as long as that is still within it.
      word: 'target',
      isBeyond: value > edWaitTargetMinutes,
    }),
  stay: (value: number, { losAlertDays, losWarnDays }: ReportThresholds) =>
    highIsBad(value, [losWarnDays, losAlertDays], 'd'),
  roster: (value: number, { rosterCoverageGoodPct, rosterCoverageWarnPct }: ReportThresholds) =>
    lowIsBad(value, rosterCoverageGoodPct, rosterCoverageWarnPct),
  collection: (value: number, { collectionRateGoodPct, collectionRateWarnPct }: ReportThresholds) =>
    lowIsBad(value, collectionRateGoodPct, collectionRateWarnPct),
};

/** Who is missing in the emergency wait, which is that of whoever a doctor has seen: a full waiting room would look good. */
export function stillWaiting(waits: Fields | undefined): string | undefined {
  const [seen, waiting, longest] = ['seen', 'waiting', 'longestWaitMinutes'].map(name =>
    numberOf(waits, name),
  );
  if (!waiting) return undefined;
  const others = `${waiting} still ${waiting === 1 ? 'waits' : 'wait'}`;
  return [seen !== null && `of ${seen} seen`, longest ? `${others}, up to ${lengthText(longest)}` : others]
    .filter(Boolean)
    .join('; ');
}

/** Why a figure is a dash: there was nothing to measure, or the server told nothing of it. */
export const whyNoFigure = (data: Fields, names: readonly string[]): string =>
  names.some(name => data[name] !== undefined) ? 'Nothing to measure in this time' : 'Not reported';
