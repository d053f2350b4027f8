import { asText } from '#core/kit/answers';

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

export const primaryCauseOfDeath = (text: unknown): string => readCauses(text).chain[0] ?? 'Undetermined';
