import { formatDay } from '../kit/dates';

/** mg/dL of glucose in one mmol/L. */
export const GLUCOSE_FACTOR = 18.016;

/** Nobody walks into a clinic with less: somebody has typed mmol/L where mg/dL are counted. */
const LOWEST_GLUCOSE = 40;
export const isGlucoseInMmol = (mgPerDl: number): boolean => mgPerDl > 0 && mgPerDl < LOWEST_GLUCOSE;

/** Whether a value is where it should be: a fasting glucose may reach its target, all others stay below theirs. */
export const isAtTarget = (
  measured: 'systolic' | 'diastolic' | 'hba1c' | 'fastingGlucose',
  value: number,
  target: number,
): boolean => (measured === 'fastingGlucose' ? value <= target : value < target);

export interface CardiovascularFacts {
  age?: number;
  /** Codes of the chronic conditions that somebody has now. */
  conditions: readonly string[];
  pressure?: { systolic: number; diastolic: number; at: string };
  cholesterol?: { value: number; at: string };
}

export interface CardiovascularRiskAssessment {
  /** "none" is no criterion, which is not a low risk. */
  band: 'high' | 'none' | 'unknown';
  reasons: string[];
  /** Only a risk chart could tell a low from a moderate risk. */
  chartWouldRefine: boolean;
}

const CARDIOVASCULAR: Readonly<Record<string, string>> = {
  ischaemic_heart_disease: 'Ischaemic heart disease',
  heart_failure: 'Heart failure',
  stroke: 'Stroke',
};

/** By the categorical criteria of the WHO PEN protocol: each of them alone makes a high risk. */
export function cardiovascularRisk(facts: CardiovascularFacts): CardiovascularRiskAssessment {
  const { age, conditions, pressure, cholesterol } = facts;
  const hasDiabetes = conditions.some(each => each.startsWith('diabetes'));
  const reasons = [
    ...conditions.flatMap(each => CARDIOVASCULAR[each] ?? []),
    hasDiabetes && conditions.includes('ckd') && 'Diabetes with kidney disease',
    hasDiabetes && age !== undefined && age >= 40 && 'Diabetes, and 40 years or older',
    conditions.includes('ckd') && !hasDiabetes && 'Chronic kidney disease',
    pressure &&
      (pressure.systolic >= 160 || pressure.diastolic >= 100) &&
      `Blood pressure ${pressure.systolic}/${pressure.diastolic} on ${formatDay(pressure.at)}`,
    cholesterol &&
      cholesterol.value >= 8 &&
      `Cholesterol ${cholesterol.value} mmol/L on ${formatDay(cholesterol.at)}`,
  ].filter(reason => typeof reason === 'string');
  if (reasons.length > 0) return { band: 'high', reasons, chartWouldRefine: false };
  // Without a blood pressure nobody can say that no criterion applies.
  if (!pressure) return { band: 'unknown', reasons: ['No blood pressure is known'], chartWouldRefine: false };
  return {
    band: 'none',
    reasons: [
      `Blood pressure ${pressure.systolic}/${pressure.diastolic} on ${formatDay(pressure.at)}`,
      cholesterol
        ? `Cholesterol ${cholesterol.value} mmol/L on ${formatDay(cholesterol.at)}`
        : 'Cholesterol not measured',
    ],
    chartWouldRefine: true,
  };
}
