import { levelOf } from '#areas/emergency/vocabulary';
import { patientCondition } from '#areas/inpatient/vocabulary';
import { Tag } from '#ui/badges/Tag';
import type { ListedPatient } from '../services/listedPatient';

type Judged = Pick<ListedPatient, 'condition' | 'criticalFindings' | 'triage' | 'isDeceased'>;

/** Whether somebody has to be looked at now, whatever the word of their admission says. */
export const isInDanger = ({ condition, criticalFindings, triage, isDeceased }: Judged): boolean =>
  !isDeceased && (condition === 'critical' || criticalFindings.length > 0 || (levelOf(triage) ?? 9) <= 2);

const capital = (words: string) =>
  words.replaceAll('_', ' ').replace(/^\p{L}/u, letter => letter.toUpperCase());

/** How somebody is, in one word: a finding that nobody has answered goes before what was said of them earlier. */
export function conditionOf({ condition, criticalFindings, triage, isDeceased }: Judged): {
  word: string;
  color: string;
} {
  const [finding, ...others] = criticalFindings;
  const level = levelOf(triage);
  if (isDeceased) return { word: 'Deceased', color: 'neutral' };
  if (finding)
    return {
      word: [finding, others.length > 0 && `+${others.length}`].filter(Boolean).join(' '),
      color: 'critical',
    };
  if (level && level <= 2) return { word: `Triage ${level}`, color: level === 1 ? 'critical' : 'urgent' };
  if (!condition) return { word: 'Not assessed', color: 'neutral' };
  return {
    word: patientCondition.has(condition) ? patientCondition.label(condition) : capital(condition),
    color: patientCondition.has(condition) ? patientCondition.color(condition) : 'critical',
  };
}

export function ConditionOfPatient({ of }: { of: Judged }) {
  const { word, color } = conditionOf(of);
  return (
    <Tag color={color} title={of.criticalFindings.join(', ') || undefined}>
      {word}
    </Tag>
  );
}
