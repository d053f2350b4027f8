/** How urgent an emergency patient is: the values of a visit's `priority`. */
export const TRIAGE_LEVELS: Readonly<Record<string, string>> = {
  level_1: 'Critical',
  level_2: 'Urgent',
  level_3: 'Semi-urgent',
  level_4: 'Non-urgent',
  level_5: 'Minimal',
};

/** Words a triage level, for places where any other text may stand too: that one stays as it is. */
export function formatTriageLevel<Text extends string | null | undefined>(text: Text): Text | string {
  // Only a level alone: the ward "Level 3 Surgery" says nothing of its patients.
  const level = /^\s*(?:triage\s+)?level[_\s-]?([1-5])\s*$/i.exec(text ?? '')?.[1];
  return level ? `Triage: ${TRIAGE_LEVELS[`level_${level}`]}` : text;
}
