/*
 * Gives the flags of results their words and colours, and draws what fits a line, from a badge to
 * a quiet remark.
 */
import { vocabulary } from '#ui/badges/vocabulary';
import { escapesLimits, type ResultEntryRow, resultFlag } from './resultRules';

export const VALUE_FLAGS = vocabulary({
  'CRITICAL HIGH': ['↑ CRITICAL HIGH', 'critical'],
  'CRITICAL LOW': ['↓ CRITICAL LOW', 'critical'],
  HIGH: ['↑ HIGH', 'warning'],
  LOW: ['↓ LOW', 'info'],
  NORMAL: ['NORMAL'],
});

/** How a value stands to its range; without one nobody can say that it is normal. */
export function FlagMark({ line }: { line: ResultEntryRow }) {
  const of = resultFlag(line);
  // Comes before the test for an empty flag, so that text which can't be compared is not shown as
  // a blank or as "No range".
  if (escapesLimits(line)) return <span className="lab-odd">Not a number: not compared</span>;
  if (!of) return <span className="lab-quiet">{line.referenceRange ? '' : 'No range'}</span>;
  if (of === 'NORMAL') return <span className="lab-normal">NORMAL</span>;
  return <VALUE_FLAGS.Badge of={of} className={of.startsWith('CRITICAL') ? 'lab-critical' : undefined} />;
}
