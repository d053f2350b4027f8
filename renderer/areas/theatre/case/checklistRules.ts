import { CHECKLIST_ORDER, type ChecklistPhase, SAFETY_CHECKLIST_ITEMS } from '../services/checklists';
import type { ChecklistItem, ChecklistPhaseRecord } from '../services/theatreRecords';

const LOCKED = ['cancelled', 'postponed', 'aborted'];

export const recordOf = (records: readonly ChecklistPhaseRecord[], phase: string) =>
  records.find(each => each.phase === phase && each.completedAt);

/** What is to be verified: the server's own list, or the built-in one where it sends none. */
export function itemsOf(records: readonly ChecklistPhaseRecord[], phase: ChecklistPhase): ChecklistItem[] {
  const own = records.find(each => each.phase === phase && !each.completedAt)?.items ?? [];
  return (own.length > 0 ? own : SAFETY_CHECKLIST_ITEMS[phase]).map(({ key, label }) => ({
    key,
    label,
    checked: false,
  }));
}

/** A phase opens once the one before it is completed; where nobody knows of that one, whoever is in theatre does. */
export function mayStart(
  records: readonly ChecklistPhaseRecord[],
  phase: ChecklistPhase,
  status: string,
  isBlind = false,
): boolean {
  const before = CHECKLIST_ORDER[CHECKLIST_ORDER.indexOf(phase) - 1];
  return (
    !LOCKED.includes(status) &&
    !recordOf(records, phase) &&
    (isBlind || !before || Boolean(recordOf(records, before)))
  );
}

/** The record of the list says what was known as it was ticked: the allergies, and a count that did not fit. */
export const withKnown = (items: readonly ChecklistItem[], known: Readonly<Record<string, string>>) =>
  items.map(item => {
    const fact = known[item.key];
    return fact ? { ...item, label: `${item.label} (${fact})` } : item;
  });
