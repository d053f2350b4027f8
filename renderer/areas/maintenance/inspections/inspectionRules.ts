import { cleanLineItems, type LineItem } from '#ui/inputs/lineItems';
import type { StorePart } from '../services/maintenanceRecords';

interface Report {
  findings: string;
  scope: string;
  outcome: string;
  materials: readonly LineItem[];
}

/** What a report still lacks for its next step. */
export const inspectionProblems = ({ findings, scope, outcome, materials }: Report) => ({
  ...(!findings.trim() && { findings: 'What was found?' }),
  ...(outcome !== 'no_work' && !scope.trim() && { scope: 'What needs doing?' }),
  ...(outcome === 'procurement' &&
    cleanLineItems(materials).length === 0 && { materials: 'List what has to be bought.' }),
});

/** How many of something the store has; nothing while nothing is typed, or where it keeps no parts at all. */
export function inStoreOf(parts: readonly StorePart[], typed: string): number | undefined {
  const name = typed.trim().toLowerCase();
  if (!name || parts.length === 0) return undefined;
  return parts.find(part => part.name.toLowerCase() === name)?.balance ?? 0;
}
