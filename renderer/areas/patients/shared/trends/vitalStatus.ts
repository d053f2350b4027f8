import type { VitalSeries } from '../vitals/latestVitals';
import { leadingNumber } from '../vitals/vitalNumbers';

export type VitalStatus = 'Low' | 'Normal' | 'High' | 'Critical' | 'N/A';

/** Critical under the first or over the second; then low under the third and high over the fourth. */
interface Limits {
  criticalUnder: number;
  criticalOver?: number;
  criticalFrom?: number;
  low: number;
  high: number;
}

const LIMITS: Record<VitalSeries, Limits> = {
  sugar: { criticalUnder: 54, criticalFrom: 250, low: 70, high: 140 },
  heartRate: { criticalUnder: 40, criticalOver: 130, low: 60, high: 100 },
  bp: { criticalUnder: 80, criticalOver: 180, low: 90, high: 120 },
  temp: { criticalUnder: 35, criticalFrom: 40, low: 36, high: 37.5 },
  spo2: { criticalUnder: 90, low: 94, high: Infinity },
  respiration: { criticalUnder: 8, criticalOver: 30, low: 12, high: 20 },
};

/** Blood sugar may be higher after a meal than before it. */
function sugarLimit(measurementType = ''): number {
  const type = measurementType.toLowerCase();
  if (type.includes('fast')) return 99;
  return type.includes('before') || type.includes('pre') ? 130 : 140;
}

/** How a vital is to be judged on a chart; lists have limits of their own. */
export function classifyVital(kind: VitalSeries, given: unknown, measurementType?: string): VitalStatus {
  const value = leadingNumber(given);
  if (value === null) return 'N/A';
  const { criticalUnder, criticalOver = Infinity, criticalFrom = Infinity, low, high } = LIMITS[kind];
  if (value < criticalUnder || value > criticalOver || value >= criticalFrom) return 'Critical';
  if (value < low) return 'Low';
  return value <= (kind === 'sugar' ? sugarLimit(measurementType) : high) ? 'Normal' : 'High';
}

/** Each status with its colour of the theme. */
export const VITAL_STATUS_COLOURS: Record<VitalStatus, string> = {
  Low: 'cyan',
  Normal: 'green',
  High: 'orange',
  Critical: 'red',
  'N/A': 'gray',
};
