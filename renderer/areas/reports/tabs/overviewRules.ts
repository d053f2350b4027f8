import type { ReportTone } from '../shared/AnalyticsKpiTile';
import type { ReportThresholds } from '../shared/reportThresholds';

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
