import { asText, type Fields, inside, recordsIn } from '#core/kit/answers';
import { isSameText } from '#core/kit/words';

export interface CausesOfDeath {
  /** The immediate cause first; each is due to the next one. */
  chain: string[];
  /** Other conditions that contributed. */
  contributing: string;
}

const DUE_TO = ' → ';
const CONTRIBUTING = ' | Contributing: ';

/** Death records keep the causes as one text: "Septic shock → Pneumonia | Contributing: Diabetes". */
export function writeCauses({ chain, contributing }: CausesOfDeath): string {
  const causes = chain.map(cause => cause.trim()).filter(Boolean);
  const others = contributing.trim();
  return causes.join(DUE_TO) + (others && CONTRIBUTING + others);
}

/** The one reader of that text, for register, certificate, comparison and file. */
export function readCauses(text: unknown): CausesOfDeath {
  const [chain = '', ...others] = asText(text).split(/\s*\|\s*Contributing:\s*/);
  return {
    chain: chain
      .split(/\s*→\s*/)
      .map(cause => cause.trim())
      .filter(cause => cause && cause !== '--'),
    contributing: others.join(' ').trim(),
  };
}

/**
 * What an autopsy has found as the text of a death record: its cause, what led to it where the doctor's sequence names that
 * cause, and what contributed.
 */
export function causesOfAutopsy(found: { primaryCauseOfDeath?: unknown; findings?: unknown }): string {
  const cause = asText(found.primaryCauseOfDeath).trim();
  const { causeChain, contributingConditions }: Fields = inside(found.findings);
  const sequence = recordsIn(causeChain).map(each => asText(each.cause).trim());
  const at = sequence.findIndex(each => isSameText(each, cause));
  const others = Array.isArray(contributingConditions) ? contributingConditions.map(asText) : [];
  return writeCauses({
    chain: [cause, ...(at < 0 ? [] : sequence.slice(at + 1))],
    contributing: others.filter(each => each.trim()).join(', '),
  });
}

export const primaryCauseOfDeath = (text: unknown): string => readCauses(text).chain[0] ?? 'Undetermined';
