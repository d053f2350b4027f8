/** What a person chooses at triage, and the priority that their visit gets by it. */
export const TRIAGE_CATEGORIES = {
  cat1: { label: 'CAT 1 — Resuscitation', priority: 'level_1' },
  cat2: { label: 'CAT 2 — Emergency', priority: 'level_2' },
  cat3: { label: 'CAT 3 — Urgent', priority: 'level_3' },
  cat4: { label: 'CAT 4 — Semi-urgent', priority: 'level_4' },
  cat5: { label: 'CAT 5 — Non-urgent', priority: 'level_5' },
} as const;

export type TriageCategory = keyof typeof TRIAGE_CATEGORIES;

/** Only the lower categories can wait for what is to be done meanwhile. */
export const CATEGORIES_WITH_ACTIONS: readonly string[] = ['cat3', 'cat4', 'cat5'];

/** The words of the registration form, as priorities; anything else is in the middle. */
export const EMERGENCY_PRIORITY_BY_CHOICE: Readonly<Record<string, string>> = {
  critical: 'level_1',
  urgent: 'level_2',
  'semi-urgent': 'level_3',
  'non-urgent': 'level_4',
  minimal: 'level_5',
};

export const emergencyPriorityOf = (choice: string): string =>
  Object.hasOwn(EMERGENCY_PRIORITY_BY_CHOICE, choice) ? EMERGENCY_PRIORITY_BY_CHOICE[choice]! : 'level_3';
