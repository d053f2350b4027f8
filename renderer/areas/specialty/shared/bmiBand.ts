import { ageOf } from '#core/kit/dates';

export interface BmiBand {
  label: string;
  /** "ok" is a healthy weight. */
  tone: 'ok' | 'warn' | 'critical';
  /** As themes name it. */
  color: string;
}

const BANDS: readonly [below: number, band: BmiBand][] = [
  [18.5, { label: 'underweight', tone: 'warn', color: 'warning' }],
  [25, { label: 'healthy weight', tone: 'ok', color: 'good' }],
  [30, { label: 'overweight', tone: 'warn', color: 'warning' }],
  [Number.POSITIVE_INFINITY, { label: 'obese', tone: 'critical', color: 'critical' }],
];

const ADULT = 18;

/** How the weight of an adult of this body mass index is called; what is usual for a child depends on its age. */
export const bmiBand = (bmi: number | null | undefined, dateOfBirth: string): BmiBand | undefined =>
  typeof bmi === 'number' && bmi > 0 && (ageOf(dateOfBirth) ?? ADULT) >= ADULT
    ? BANDS.find(([below]) => bmi < below)?.[1]
    : undefined;

/** Weight (kg) by height (cm), to one decimal. */
export const bmiOf = (weightKg: number | null | undefined, heightCm: number | null | undefined) =>
  weightKg && heightCm ? Math.round((weightKg / (heightCm / 100) ** 2) * 10) / 10 : undefined;
