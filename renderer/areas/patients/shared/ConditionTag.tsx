import { levelOf } from '#areas/emergency/vocabulary';
import { findingInShort, warningInWords } from '#core/clinical/patientWarnings';
import { unparted } from '#core/display/measures';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { Findings } from '#ui/clinical/Findings';
import './condition-tag.css';

export const patientCondition = vocabulary({
  stable: ['Stable'],
  warning: ['Warning'],
  critical: ['Critical'],
});

/** What a list knows of how somebody is. */
export interface ConditionFacts {
  /** As somebody has judged it: the word of the record. */
  condition?: string;
  isDeceased?: boolean;
  /** Level or category of an open triage. */
  triage?: unknown;
  /** Critical results and readings that nobody has answered: "Glucose 2.1 mmol/L". */
  criticalFindings?: readonly string[];
}

const isSuicide = (finding: string) => /suicid/i.test(finding);

/**
 * The first findings, the gravest, and how many more; whoever must not be left alone is named beside any result, not
 * counted.
 */
export function findingsInShort(findings: readonly string[], named = 1): string {
  const [first, others] = [findings.slice(0, named), findings.slice(named)];
  const counted = others.filter(each => !isSuicide(each)).length;
  return [
    others.some(isSuicide) && !first.some(isSuicide) && 'Suicide risk',
    ...first.map(findingInShort),
    counted > 0 && `+${counted} critical`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** How somebody is, in a word: what nobody has answered goes before what was said of them earlier. */
export function conditionOf({ condition = '', isDeceased, triage, criticalFindings = [] }: ConditionFacts) {
  const level = levelOf(triage);
  if (isDeceased) return { word: 'Deceased', color: 'neutral' };
  // A potassium of 6.9 may not hide behind a low sugar.
  if (criticalFindings.length > 0) return { word: findingsInShort(criticalFindings, 2), color: 'critical' };
  if (level && level <= 2) return { word: `Triage ${level}`, color: level === 1 ? 'critical' : 'urgent' };
  if (!condition) return { word: 'Not assessed', color: 'neutral' };
  const known = patientCondition.has(condition.toLowerCase());
  // Servers have more words, such as "guarded": they are no reason to be calm.
  return known
    ? {
        word: patientCondition.label(condition.toLowerCase()),
        color: patientCondition.color(condition.toLowerCase()),
      }
    : { word: inWords(condition), color: /crit/i.test(condition) ? 'critical' : 'warning' };
}

/**
 * Whether somebody has to be looked at now, whatever the word of their admission says: such rows stand out in every
 * list.
 */
export function isInDanger({ condition = '', isDeceased, triage, criticalFindings = [] }: ConditionFacts) {
  return (
    !isDeceased && (criticalFindings.length > 0 || /crit/i.test(condition) || (levelOf(triage) ?? 9) <= 2)
  );
}

/** The edge of such a row says the same as its condition. */
export const dangerOf = (row: ConditionFacts) => isInDanger(row) && conditionOf(row).word;

/** The condition of a patient in every list. */
export function ConditionTag({ of }: { of: ConditionFacts }) {
  const { word, color } = conditionOf(of);
  const findings = word.split(' · ');
  return (
    <Tag
      className="pt-condition"
      color={color}
      title={warningInWords(of.criticalFindings?.join(', ') ?? '') || undefined}
    >
      {findings.length > 1 ? (
        <span>
          <Findings of={findings} between=" ·" />
        </span>
      ) : (
        unparted(word)
      )}
    </Tag>
  );
}
