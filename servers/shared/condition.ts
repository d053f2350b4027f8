import type { Patient } from '../sample/patients';
import { takenAt } from './readings';

/** How somebody is, with the moment of this judgement: days later it says nothing of now. */
export const judgedAs = (condition: unknown, at?: unknown): { condition: string; conditionAt: string } => ({
  condition: String(condition ?? ''),
  conditionAt: takenAt(at),
});

/** The clocks of two devices differ by as much. */
const MINUTE = 60_000;

/** Whether somebody has judged later: what waited on a device without a line takes the place of nothing newer. */
export const isJudgedSince = (patient: Partial<Pick<Patient, 'condition' | 'conditionAt'>>, at: string) =>
  Boolean(patient.condition) && Date.parse(patient.conditionAt ?? '') - Date.parse(at) > MINUTE;

/**
 * Somebody has judged since how the patient is, and did not call it critical. The word that a stay begins with is chosen before
 * anybody there has looked.
 */
export const isCalmSince = (
  { condition, conditionAt = '' }: Partial<Patient>,
  seenAt: string,
  stayBegan = '',
): boolean =>
  Boolean(condition) && condition !== 'critical' && conditionAt > seenAt && conditionAt > stayBegan;
