/** How urgent an emergency patient is: the values of a visit's `priority`, in the words of triage on every screen. */
export const TRIAGE_LEVELS: Readonly<Record<string, string>> = {
  level_1: 'Resuscitation',
  level_2: 'Emergency',
  level_3: 'Urgent',
  level_4: 'Semi-urgent',
  level_5: 'Non-urgent',
};

/** Words a triage level, for places where any other text may stand too: that one stays as it is. */
export function formatTriageLevel<Text extends string | null | undefined>(text: Text): Text | string {
  // Only a level alone: the ward "Level 3 Surgery" says nothing of its patients.
  const level = /^\s*(?:triage\s+)?level[_\s-]?([1-5])\s*$/i.exec(text ?? '')?.[1];
  return level ? `Triage: ${TRIAGE_LEVELS[`level_${level}`]}` : text;
}
