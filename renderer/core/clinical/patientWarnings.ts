import { measureNumber, measureUnit, readableUnits, withUnit } from '#core/display/measures';
import { asText, inside } from '../kit/answers';

/** What everybody who has a patient before them must know, whoever found it. Servers send it with the patient. */
export interface PatientWarning {
  /** "pregnancy", "suicide", "count", "transfusion", "result"; screens show kinds that they don't know, too. */
  kind: string;
  /** "Pregnant, 36 weeks". */
  text: string;
  /** Somebody has to act on it. */
  isUrgent: boolean;
  /** When it was found, where the server says so. */
  at?: string;
  /** The value that it tells, as its record holds it. */
  measured?: Measured;
}

/** "Potassium", "6.9 mmol/L" */
export interface Measured {
  name: string;
  value: string;
}

function measuredIn(sent: unknown): Measured | undefined {
  const { name, value } = inside(sent);
  return asText(name) ? { name: asText(name), value: asText(value) } : undefined;
}

export const warningsIn = (sent: unknown): PatientWarning[] =>
  (Array.isArray(sent) ? sent : []).map(inside).flatMap(each => {
    const text = asText(each.text).trim();
    const measured = measuredIn(each.measured);
    const warning = { kind: asText(each.kind), text, isUrgent: each.isUrgent === true };
    const at = asText(each.at);
    return text ? [{ ...warning, ...(at && { at }), ...(measured && { measured }) }] : [];
  });

/** What was found and is dangerous now: an earlier "stable" did not know of it. That of a newborn is not its mother's. */
export const dangersIn = (warnings: readonly PatientWarning[] = []): PatientWarning[] =>
  warnings.filter(({ isUrgent, kind }) => isUrgent && kind !== 'newborn');

/** A server's text as its reader wants values written: servers send them as records hold them, in mg/dL and °C. */
export const warningInWords = (text: string): string =>
  readableUnits(text).replace(
    /\b(Blood sugar|Temperature)\s([\d.]+)\s(?:mg\/dL|°C)/g,
    (_, name: string, recorded: string) => {
      const kind = name === 'Temperature' ? 'temperature' : 'glucose';
      return `${name} ${withUnit(measureNumber(kind, Number(recorded)), measureUnit(kind))}`;
    },
  );

/** A critical finding in a list: "Potassium 6.9 mmol/L, noted". By whom and when stands in the whole text. */
export const findingInShort = (finding: string): string =>
  warningInWords(finding.replace(/, noted .*/, ', noted'));
