/*
 * Builds form fields for vital signs from one table of labels, units and hard ranges, and adds
 * what depends on the patient. Signs with a `kind` take their usual range and verdict from
 * `vitalLimits` and `judgeVital`, by age and pregnancy. Weight and height go through `growthRules`
 * instead. `checkPressure` stands apart: it compares two typed fields, which a single field's
 * judge can't do.
 */
import { askAboutGrowth, askAboutSlip, type FormerMeasure, type GrowingPerson } from './growth';
import type { MeasureField, MeasureRange, MeasureTexts } from './measureRules';
import { typedMeasure } from './measureRules';
import { judgeVital, type VitalJudgement, type VitalKind, vitalLimits } from './vitalLimits';

interface VitalMeasure {
  label: string;
  unit: string;
  hard: MeasureRange;
  step?: number;
  /**
   * Without it a measure gets neither a usual range nor a verdict from `vitalLimits.ts`, as with
   * pain.
   */
  kind?: VitalKind;
}

/** The worst values that a living patient can have must find a place. */
const MEASURES = {
  systolicBP: { label: 'Systolic BP', unit: 'mmHg', hard: [0, 350], kind: 'systolic' },
  diastolicBP: { label: 'Diastolic BP', unit: 'mmHg', hard: [0, 250], kind: 'diastolic' },
  heartRate: { label: 'Heart rate', unit: 'bpm', hard: [0, 350], kind: 'heartRate' },
  respiratoryRate: { label: 'Breaths', unit: '/min', hard: [0, 150], kind: 'respiration' },
  spo2: { label: 'SpO₂', unit: '%', hard: [0, 100], kind: 'spo2' },
  temperature: { label: 'Temperature', unit: '°C', hard: [20, 46], step: 0.1, kind: 'temp' },
  glucose: { label: 'Blood sugar', unit: 'mg/dL', hard: [10, 1000], kind: 'sugar' },
  pain: { label: 'Pain', unit: '/10', hard: [0, 10] },
  weight: { label: 'Weight', unit: 'kg', hard: [0.3, 500], step: 0.01 },
  height: { label: 'Height', unit: 'cm', hard: [20, 250], step: 0.1 },
} satisfies Record<string, VitalMeasure>;

export type VitalMeasureKey = keyof typeof MEASURES;

/** What tells a likely weight or height from a slip, beside the age. */
export interface GrowthContext extends Omit<GrowingPerson, 'ageDays'> {
  lastWeight?: FormerMeasure | null;
}

function growthRules(
  what: 'weight' | 'height',
  ageDays?: number,
  { lastWeight, sex, isPremature }: GrowthContext = {},
): Pick<MeasureField, 'judge' | 'asks'> {
  const person = { ageDays, sex, isPremature };
  // A former weight says nothing about a height, so height is asked about without one.
  const last = what === 'weight' ? lastWeight : undefined;
  return {
    judge: (value): VitalJudgement | undefined => {
      const text = askAboutGrowth(what, value, person, last);
      // Whatever the growth question says, it shows as the same warning, without an arrow.
      return text ? { level: 'high', word: 'High', tone: 'warning', arrow: '', text } : undefined;
    },
    asks: value => askAboutSlip(what, value, person, last),
  };
}

/**
 * The fields of the usual vital signs, judged by the patient's age, under the names that the form uses:
 * `vitalMeasures({ systolicBP: 'bloodPressureSystolic', heartRate: 'heartRate' }, ageDays)`
 */
export function vitalMeasures(
  keys: readonly VitalMeasureKey[] | Partial<Record<VitalMeasureKey, string>>,
  ageDays?: number,
  growth?: GrowthContext,
  isPregnant = false,
): MeasureField[] {
  // A list uses each measure's own key as its field name; a record gives the form's names. The
  // fields come out in the same order.
  const names = Array.isArray(keys)
    ? (keys as VitalMeasureKey[]).map(key => [key, key] as const)
    : (Object.entries(keys) as [VitalMeasureKey, string][]);
  return names.map(([measure, key]) => {
    // `kind` is taken out here so that it doesn't end up in the returned field.
    const { kind, ...field }: VitalMeasure = MEASURES[measure];
    if (measure === 'weight' || measure === 'height')
      return { ...field, key, ...growthRules(measure, ageDays, growth) };
    if (!kind) return { ...field, key };
    // A low limit that isn't finite leaves out `typical` altogether. The high one is capped by the
    // hard range: for SpO₂, anything above 100, even Infinity, becomes 100.
    const [, low, high] = vitalLimits(kind, { ageDays, isPregnant });
    return {
      ...field,
      key,
      ...(Number.isFinite(low) && { typical: [low, Math.min(high, field.hard[1])] as const }),
      judge: value => judgeVital(kind, value, { ageDays, isPregnant }),
    };
  });
}

/** Halves that changed places are always a slip. Hand it to `useMeasures` as `check`. */
export const checkPressure =
  (systolic = 'systolicBP', diastolic = 'diastolicBP') =>
  (texts: MeasureTexts): Record<string, string> => {
    const [upper, lower] = [systolic, diastolic].map(key => typedMeasure(texts[key] ?? ''));
    // A systolic pressure alone passes; a diastolic one alone asks for its partner.
    if (lower === undefined) return {};
    if (upper === undefined) return { [systolic]: 'Enter the systolic pressure too' };
    // Equal halves pass. With 80 over 120 the message goes under the diastolic field's name, so
    // both names must be those given to `vitalMeasures`.
    return lower > upper ? { [diastolic]: 'Above the systolic: were they swapped?' } : {};
  };
