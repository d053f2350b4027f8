import { asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

const STATUSES = {
  arrived: ['Needs Triage'],
  triaged: ['Triaged', 'info'],
  treatment_in_progress: ['Treating', 'info'],
  observation: ['Observation'],
  admitted: ['Admitted'],
  discharged: ['Discharged'],
} as const;

/** How far an emergency patient is, beside a name in lists of all patients. */
export const ED_STATUS_CHIPS = vocabulary(STATUSES);

/** The same where the department itself works. */
export const ED_VISIT_STATUSES = vocabulary({
  ...STATUSES,
  treatment_in_progress: ['In treatment', 'info'],
  admitted: ['Admitted, waits for a bed', 'warning'],
  deceased: ['Deceased'],
  left_against_medical_advice: ['Left against advice', 'neutral'],
  left_without_treatment: ['Left without treatment', 'neutral'],
});

/** The levels with their numbers, the word that registration sends, and the category of triage. */
export const LEVELS = [
  { level: 1, code: 'level_1', choice: 'critical', category: 'cat1' },
  { level: 2, code: 'level_2', choice: 'urgent', category: 'cat2' },
  { level: 3, code: 'level_3', choice: 'semi-urgent', category: 'cat3' },
  { level: 4, code: 'level_4', choice: 'non-urgent', category: 'cat4' },
  { level: 5, code: 'level_5', choice: 'minimal', category: 'cat5' },
] as const;

/** 1 to 5; nothing where nobody has judged yet. */
export const levelOf = (priority: unknown): number | undefined =>
  LEVELS.find(({ code }) => code === asText(priority).toLowerCase())?.level;
