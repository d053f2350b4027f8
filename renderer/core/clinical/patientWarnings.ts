import { measureNumber, measureUnit, readableUnits } from '#core/display/measures';
import { asText, inside } from '../kit/answers';

/** What everybody who has a patient before them must know, whoever found it. Servers send it with the patient. */
export interface PatientWarning {
  /** "pregnancy", "suicide", "count", "transfusion", "result"; screens show kinds that they don't know, too. */
  kind: string;
  /** "Pregnant, 36 weeks". */
  text: string;
  /** Somebody has to act on it. */
  isUrgent: boolean;
}

export const warningsIn = (sent: unknown): PatientWarning[] =>
  (Array.isArray(sent) ? sent : []).map(inside).flatMap(each => {
    const text = asText(each.text).trim();
    return text ? [{ kind: asText(each.kind), text, isUrgent: each.isUrgent === true }] : [];
  });

/** A warning as its reader wants values written: servers send blood sugar as records hold it, in mg/dL. */
export const warningInWords = (text: string): string =>
  readableUnits(text).replace(
    /^(Blood sugar) (\d+) mg\/dL/,
    (_, name: string, recorded: string) =>
      `${name} ${measureNumber('glucose', Number(recorded))} ${measureUnit('glucose')}`,
  );

/** A critical finding in a list: "Potassium 6.9 mmol/L, noted". By whom and when stands in the whole text. */
export const findingInShort = (finding: string): string =>
  readableUnits(finding.replace(/, noted .*/, ', noted'));
