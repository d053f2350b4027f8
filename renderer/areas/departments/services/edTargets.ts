/** Within how many minutes the emergency department wants to act. */
export const ED_TARGET_FIELDS = [
  { key: 'triage', label: 'Door to triage', usual: 15 },
  { key: 'level_1', label: 'Level 1', usual: 0 },
  { key: 'level_2', label: 'Level 2', usual: 15 },
  { key: 'level_3', label: 'Level 3', usual: 60 },
  { key: 'level_4', label: 'Level 4', usual: 120 },
  { key: 'level_5', label: 'Level 5', usual: 240 },
] as const;
