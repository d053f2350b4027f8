export const ALARMING = ['warning', 'critical'];

export interface Finding {
  /** "Potassium 7.4 mmol/L" */
  text: string;
  at?: string;
}

/**
 * What a word for somebody's condition is called beside what was found. "Stable" from before a dangerous result did not know of
 * it, also once somebody has noted that; one from after it is what somebody thinks, and the result is as dangerous.
 */
export function conditionName(word: string, judgedAt = '', findings: readonly Finding[] = []): string {
  if (findings.length === 0 || ALARMING.includes(word)) return 'Condition';
  const judged = Date.parse(judgedAt) || 0;
  return findings.some(({ at = '' }) => Date.parse(at) > judged) ? 'Earlier condition' : 'Judged';
}
