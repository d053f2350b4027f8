import type { ClinicalFormDefinition } from '../../services/formDefinition';
import type { EarlierEntry } from '../formTypes';
import { lastComparable } from './EarlierList';

const FALLEN = /\b(?:fallen|fell|dropped|lower)\s+by\s+(\d+)/i;

/**
 * "Glasgow coma score 15, now 6. Tell the doctor at once when …": what a form asks of whoever sees its score fall.
 * `entries` are the newest first.
 */
export function fallWarning(
  definition: ClinicalFormDefinition,
  entries: readonly EarlierEntry[],
  present: string | undefined,
): string {
  const rule = definition.fields.find(({ label }) => FALLEN.test(label ?? ''))?.label ?? '';
  const least = Number(FALLEN.exec(rule)?.[1]);
  const at = entries.findIndex(({ id }) => id === present);
  const total = entries[at]?.total;
  if (!least || typeof total !== 'number') return '';
  const before = lastComparable(entries.slice(at + 1), definition.version)?.total;
  if (typeof before !== 'number' || before - total < least) return '';
  const score = definition.fields.find(({ type }) => type === 'score')?.label ?? 'Score';
  return `${score} ${before}, now ${total}. ${rule}`;
}
