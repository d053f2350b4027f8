import { asNumber } from '../kit/answers';

/** Upper arm of a child from six months to five years, in cm: below these it is malnourished. Source: WHO. */
export const ARM_LIMITS = { moderate: 12.5, severe: 11.5 };

const YEAR_DAYS = 365.25;

/** Severe or moderate, by the upper arm and the age on that day; whose age nobody knows is judged, too. */
export function malnutritionByArm(cm: unknown, ageDays?: number): 'sam' | 'mam' | undefined {
  const arm = asNumber(cm);
  const isOfAge = ageDays === undefined || (ageDays >= YEAR_DAYS / 2 && ageDays < 5 * YEAR_DAYS);
  if (!arm || !isOfAge || arm >= ARM_LIMITS.moderate) return undefined;
  return arm < ARM_LIMITS.severe ? 'sam' : 'mam';
}
