import { asNumber, asText, type Fields } from '#core/kit/answers';
import type { RiskDefinition, RiskSheet } from '../services/workspace/enrolments';

/** What stands in the fields, by factor; an empty text is "not recorded", which is neither "no" nor 0. */
export type FactorForm = Record<string, string | number>;

export const factorForm = ({ definitions, current }: RiskSheet): FactorForm =>
  Object.fromEntries(
    definitions.map(({ code, kind }) => {
      const value = current.find(({ factorCode }) => factorCode === code)?.value;
      return [code, kind === 'number' ? (asNumber(value) ?? '') : asText(value)];
    }),
  );

function enteredValue({ kind }: RiskDefinition, entered: string | number | undefined): unknown {
  if (entered === '' || entered === undefined) return null;
  return kind === 'boolean' ? entered === 'true' : entered;
}

/** Only what was changed is sent: a colleague may have recorded others meanwhile. */
export const changedFactors = (
  definitions: readonly RiskDefinition[],
  before: FactorForm,
  now: FactorForm,
): Fields =>
  Object.fromEntries(
    definitions
      .filter(({ code }) => (before[code] ?? '') !== (now[code] ?? ''))
      .map(definition => [definition.code, enteredValue(definition, now[definition.code])]),
  );
