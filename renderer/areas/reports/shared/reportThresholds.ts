import { useEffect, useState } from 'react';
import { keptItem } from '#core/cache/keptItem';
import { listen, raise } from '#core/events/windowEvents';
import { isRecord } from '#core/kit/answers';

interface ThresholdField {
  first: number;
  label: string;
  unit: '%' | 'min' | 'd';
  min: number;
  max: number;
}

const field = (
  label: string,
  unit: ThresholdField['unit'],
  first: number,
  min: number,
  max: number,
): ThresholdField => ({ first, label, unit, min, max });

const FIELDS = {
  bedOccupancyEscalate: field('Bed occupancy — escalate at', '%', 85, 50, 100),
  bedOccupancyWarn: field('Bed occupancy — warn at', '%', 70, 30, 100),
  edWaitTargetMinutes: field('ED wait — target (max)', 'min', 30, 5, 240),
  edWaitWarnMinutes: field('ED wait — warn at', 'min', 20, 5, 240),
  losWarnDays: field('Length of stay — warn at', 'd', 5, 1, 30),
  losAlertDays: field('Length of stay — alert at', 'd', 8, 1, 60),
  collectionRateGoodPct: field('Collection rate — good ≥', '%', 80, 30, 100),
  collectionRateWarnPct: field('Collection rate — warn <', '%', 60, 10, 100),
  rosterCoverageGoodPct: field('Roster coverage — good ≥', '%', 60, 10, 100),
  rosterCoverageWarnPct: field('Roster coverage — warn <', '%', 40, 10, 100),
};

export type ReportThreshold = keyof typeof FIELDS;
export type ReportThresholds = Record<ReportThreshold, number>;

const keys = Object.keys(FIELDS) as ReportThreshold[];

/** The limits that hold until somebody sets their own. */
export const REPORT_THRESHOLDS = Object.fromEntries(
  keys.map(key => [key, FIELDS[key].first]),
) as ReportThresholds;

/** The rows of their editor, in its order. */
export const REPORT_THRESHOLD_FIELDS = keys.map(key => ({ key, ...FIELDS[key] }));

const stored = keptItem('velto_reports_thresholds_v1', value =>
  isRecord(value) && !Array.isArray(value) ? (value as Partial<ReportThresholds>) : {},
);

/** What somebody set on this workstation; nothing where it cannot be read. */
export const readStoredReportThresholds = stored.read;

export const getReportThresholds = (): ReportThresholds => ({ ...REPORT_THRESHOLDS, ...stored.read() });

/** Every card that is shown takes the new limits at once. */
export function storeReportThresholds(values: Partial<ReportThresholds>): void {
  const all = { ...stored.read(), ...values };
  stored.write(all);
  raise('velto:reports-thresholds-changed', all);
}

export function resetReportThresholds(): void {
  stored.remove();
  raise('velto:reports-thresholds-changed', {});
}

/** The limits as they are now, also after somebody changes them. */
export function useReportThresholds(): ReportThresholds {
  const [thresholds, setThresholds] = useState(getReportThresholds);
  useEffect(() => listen('velto:reports-thresholds-changed', () => setThresholds(getReportThresholds())), []);
  return thresholds;
}
