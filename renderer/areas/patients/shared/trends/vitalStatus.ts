import { judgeVital, type VitalContext } from '#core/clinical/vitalLimits';
import type { VitalSeries } from '../vitals/latestVitals';
import { leadingNumber } from '../vitals/vitalNumbers';

export type VitalStatus = 'Low' | 'Normal' | 'High' | 'Critical' | 'N/A';

interface StatusContext extends Pick<VitalContext, 'ageDays' | 'isPregnant'> {
  /** The other half of a blood pressure: the worse one decides. */
  diastolic?: number;
}

/** How a vital is to be judged, on a chart and elsewhere. */
export function classifyVital(
  kind: VitalSeries,
  given: unknown,
  measurementType?: string,
  { ageDays, isPregnant, diastolic }: StatusContext = {},
): VitalStatus {
  const value = leadingNumber(given);
  if (value === null) return 'N/A';
  const context = { ageDays, isPregnant, testType: measurementType };
  const judgement =
    kind === 'bp'
      ? judgeVital('bp', { systolic: value, diastolic }, context)
      : judgeVital(kind, value, context);
  return judgement?.word ?? 'N/A';
}

/** Each status with its colour of the theme. */
export const VITAL_STATUS_COLOURS: Record<VitalStatus, string> = {
  Low: 'cyan',
  Normal: 'green',
  High: 'orange',
  Critical: 'red',
  'N/A': 'gray',
};
