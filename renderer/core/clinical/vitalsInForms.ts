import { asText } from '#core/kit/answers';
import { typedNumber } from '#core/kit/typedNumber';
import { isOfBefore } from './consciousness';

interface Asked {
  label?: unknown;
  type: string;
}

/** "Oxygen saturation (SpO₂)" names it twice. */
const named = (names: string) => new RegExp(`^(?:(?:${names})(?: |$))+$`);
const ofPressure = (half: string) =>
  named(`${half.charAt(0)}bp|${half}(?: bp| blood pressure| pressure)?|(?:bp|blood pressure) ${half}`);

/** How hospitals name what they measure, and what somebody can have; whatever says more may ask for something else. */
const VITALS: readonly [kind: string, label: RegExp, least: number, most: number][] = [
  ['heart-rate', named('pulse(?: rate)?|heart rate|hr'), 15, 300],
  [
    'respiratory-rate',
    named('resp(?:irat(?:ory|ion))? rate|resp(?:iration)?s?|breathing(?: rate)?|breaths|rr'),
    2,
    150,
  ],
  ['oxygen-saturation', named('sp?[ao]o?2|(?:o2|oxygen) sat(?:uration|s)?|saturation|sats'), 30, 100],
  ['temperature', named('temp(?:erature)?'), 25, 45],
  ['systolic', ofPressure('systolic'), 30, 300],
  ['diastolic', ofPressure('diastolic'), 10, 200],
];
const PRESSURE = /^(?:bp|blood pressure)$/;

/** In which unit, where and how it is measured: "Pulse (bpm)", "Axillary temperature, °C", "SpO₂ on room air". */
const BESIDE =
  /\b(?:in|per minute|bpm|beats|mm ?hg|deg(?:rees)?|celsius|fahrenheit|[o0]?[cf]|body|axillary|axilla|oral|rectal|tympanic|(?:(?:on|in) (?:room )?|room )air(?! temp)|on (?:oxygen|ra)|radial|apical|(?:at )?rest(?:ing)?|sitting|lying|(?:left|right) arm)\b/g;

const nameOf = ({ label }: Asked) =>
  asText(label)
    .toLowerCase()
    .replace(/₂/g, '2')
    .replace(/\bb[./]p\b/g, 'bp')
    .replace(/(?:\/|per) ?min\b/g, ' per minute')
    .replace(/[^a-z0-9]+/g, ' ')
    .replace(BESIDE, ' ')
    .replace(/ +/g, ' ')
    .trim();

const kindOf = (field: Asked) => VITALS.find(([, label]) => label.test(nameOf(field)))?.[0];
const isPossible = (kind: string, value: number) =>
  VITALS.some(([each, , least, most]) => each === kind && value >= least && value <= most);

/** What a doctor wants to be called for, or what a machine is told to do, nobody has measured. */
const IS_NO_READING =
  /target|goal|limit|settings?\b|highest|maximum|\b(?:average|mean|normal|expected|notify|inform|call|if|donor|last (?:visit|admission|time))\b/i;

/** Whether a hospital's own question is for a vital sign of now. */
export const asksForVital = (field: Asked, part = ''): boolean =>
  !isOfBefore(part) &&
  !IS_NO_READING.test(part) &&
  ['number', 'text'].includes(field.type) &&
  (kindOf(field) !== undefined || (field.type === 'text' && PRESSURE.test(nameOf(field))));

/** What was measured, by its kind: `{ 'heart-rate': 88 }`, `{ systolic: 120, diastolic: 80 }`. */
export function vitalsIn(answer: unknown, field: Asked): Readonly<Record<string, number>> | undefined {
  const kind = kindOf(field);
  if (!kind) {
    const [, ...pressure] = /^\s*(\d{2,3})\s*\/\s*(\d{2,3})\b/.exec(asText(answer)) ?? [];
    const [systolic = 0, diastolic = 0] = pressure.map(Number);
    // "12/05" is a day.
    return isPossible('systolic', systolic) && isPossible('diastolic', diastolic)
      ? { systolic, diastolic }
      : undefined;
  }
  // "82 % on air", but not "60-100".
  const written = /^\s*(\d+(?:[.,]\d+)?)(?!\s*[\d.,/–-]*\d)/.exec(asText(answer))?.[1];
  const typed = (written && typedNumber(written)) || Number.NaN;
  // Some wards measure in Fahrenheit.
  const value = kind === 'temperature' && typed > 50 ? Math.round(((typed - 32) * 50) / 9) / 10 : typed;
  return isPossible(kind, value) ? { [kind]: value } : undefined;
}
