import type { Fields } from '../kit/table';
import { takenAt } from './readings';

/** How somebody is, with the moment of this judgement: days later it says nothing of now. */
export const judgedAs = (condition: unknown, at?: unknown): Fields => ({
  condition: String(condition ?? ''),
  conditionAt: takenAt(at),
});
