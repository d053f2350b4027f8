import { readNumber } from '#core/kit/typedNumber';
import type { BodyMetrics } from '../services/patientVitals';

export type WeightUnit = 'kg' | 'lb';
export type HeightUnit = 'cm' | 'inch';

export interface MetricsDraft {
  weight: string;
  weightUnit: WeightUnit;
  height: string;
  heightUnit: HeightUnit;
}

export type Metric = 'weight' | 'height';

export const NO_METRICS: MetricsDraft = { weight: '', weightUnit: 'kg', height: '', heightUnit: 'cm' };

const MOST_WEIGHT: Record<WeightUnit, number> = { kg: 500, lb: 1100 };
const MOST_HEIGHT: Record<HeightUnit, number> = { cm: 300, inch: 120 };

/** The last values on record as the fields show them. */
export const draftOfMetrics = (last: BodyMetrics): MetricsDraft => ({
  weight: last.weight === null ? '' : String(last.weight),
  weightUnit: last.weightUnit === 'lb' ? 'lb' : 'kg',
  height: last.height === null ? '' : String(last.height),
  heightUnit: last.heightUnit === 'inch' ? 'inch' : 'cm',
});

/** The draft without the values that nobody measured now. */
export const onlyEntered = (draft: MetricsDraft, entered: readonly Metric[]): MetricsDraft => ({
  ...draft,
  ...(!entered.includes('weight') && { weight: '' }),
  ...(!entered.includes('height') && { height: '' }),
});

/** The typed number; null for an empty field, NaN for what is no number. */
function typedNumber(text: string): number | null {
  const read = readNumber(text);
  return read.state === 'empty' ? null : read.state === 'number' ? read.value : Number.NaN;
}

const IN_RECORD: Record<WeightUnit | HeightUnit, number> = { kg: 1, lb: 0.453592, cm: 1, inch: 2.54 };

/** What stands in a field, in kg or cm; undefined for an empty field and for what is no number. */
export function metricOf(draft: MetricsDraft, name: Metric): number | undefined {
  const typed = typedNumber(draft[name]);
  const factor = IN_RECORD[draft[`${name}Unit`]];
  return typed ? Math.round(typed * factor * 100) / 100 : undefined;
}

/** Kilograms per square metre of what stands in the fields, or null. */
export function bodyMassIndex({ weight, weightUnit, height, heightUnit }: MetricsDraft): number | null {
  const metres = ((typedNumber(height) || 0) * IN_RECORD[heightUnit]) / 100;
  const kilograms = (typedNumber(weight) || 0) * IN_RECORD[weightUnit];
  const index = kilograms / metres ** 2;
  return Number.isFinite(index) && index > 0 ? index : null;
}

export function bodyMassCategory(index: number): { label: string; color: string } {
  if (index < 18.5) return { label: 'Underweight', color: 'warning' };
  if (index < 25) return { label: 'Normal', color: 'good' };
  return index < 30 ? { label: 'Overweight', color: 'warning' } : { label: 'Obese', color: 'critical' };
}

const isWithin = (value: number | null, most: number) => value === null || (value > 0 && value <= most);

/** The values to save; throws what is wrong with them. */
export function metricsToSave(draft: MetricsDraft) {
  const { weightUnit, heightUnit } = draft;
  const weight = typedNumber(draft.weight);
  const height = typedNumber(draft.height);
  if (weight === null && height === null) throw new Error('Enter a weight and/or height to save.');
  if (!isWithin(weight, MOST_WEIGHT[weightUnit])) throw new Error('Please enter a valid weight.');
  if (!isWithin(height, MOST_HEIGHT[heightUnit])) throw new Error('Please enter a valid height.');
  return { weight, weightUnit, height, heightUnit };
}

/** "70kg / 175cm", or an empty text when nothing is on record. */
export const lastMetricsText = (last: BodyMetrics): string =>
  [
    last.weight !== null && `${last.weight}${last.weightUnit}`,
    last.height !== null && `${last.height}${last.heightUnit}`,
  ]
    .filter(Boolean)
    .join(' / ');
