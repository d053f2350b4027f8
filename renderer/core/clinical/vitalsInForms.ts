import { asNumber, asText } from '#core/kit/answers';
import { isOfBefore } from './consciousness';

interface Asked {
  label?: unknown;
  type: string;
}

/** How hospitals name what they measure, and what somebody can have; whatever says more may ask for something else. */
const VITALS: readonly [kind: string, label: RegExp, least: number, most: number][] = [
  ['heart-rate', /^(?:pulse|heart)(?: rate)?$/, 15, 300],
  ['respiratory-rate', /^(?:respirat(?:ory|ion) rate|respirations?|breathing(?: rate)?|breaths|rr)$/, 2, 150],
  ['oxygen-saturation', /^(?:sp?[ao]o?[2₂]|(?:o[2₂] |oxygen )?sat(?:uration|s)?)$/, 30, 100],
  ['temperature', /^(?:body )?temp(?:erature)?$/, 25, 45],
  ['systolic', /^systolic(?: bp| blood pressure| pressure)?$|^(?:bp|blood pressure),? systolic$/, 30, 300],
  ['diastolic', /^diastolic(?: bp| blood pressure| pressure)?$|^(?:bp|blood pressure),? diastolic$/, 10, 200],
];
const PRESSURE = /^(?:bp|blood pressure)$/;

/** "Pulse (bpm)", "Temp. °C" */
const nameOf = ({ label }: Asked) =>
  asText(label)
    .toLowerCase()
    .replace(/\(.*?\)|[*:.%]|°?\b[cf]$/g, '')
    .trim();

/** A mother's form may ask for her child's pulse. */
export const isOfNewborn = (name: string): boolean => /newborn|neonat|baby|babies|infant/i.test(name);

const kindOf = (field: Asked) => VITALS.find(([, label]) => label.test(nameOf(field)));

/** Whether a hospital's own question is for a vital sign of now. */
export const asksForVital = (field: Asked, part = ''): boolean =>
  !isOfBefore(part) &&
  !isOfNewborn(part) &&
  !/fo?etal|child/i.test(part) &&
  ((field.type === 'number' && kindOf(field) !== undefined) ||
    (field.type === 'text' && PRESSURE.test(nameOf(field))));

/** What was measured, by its kind: `{ 'heart-rate': 88 }`, `{ systolic: 120, diastolic: 80 }`. */
export function vitalsIn(answer: unknown, field: Asked): Readonly<Record<string, number>> | undefined {
  if (field.type === 'text') {
    const [, systolic, diastolic] = /^\s*(\d{2,3})\s*\/\s*(\d{2,3})\b/.exec(asText(answer)) ?? [];
    return systolic ? { systolic: Number(systolic), diastolic: Number(diastolic) } : undefined;
  }
  const [kind = '', , least = 0, most = 0] = kindOf(field) ?? [];
  const typed = asNumber(answer) ?? Number.NaN;
  // Some wards measure in Fahrenheit.
  const value = kind === 'temperature' && typed > 50 ? Math.round(((typed - 32) * 50) / 9) / 10 : typed;
  return value >= least && value <= most ? { [kind]: value } : undefined;
}
