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
  `${half.charAt(0)}bp|${half}(?: bp| blood pressure| pressure)?|(?:bp|blood pressure) ${half}`;

interface Vital {
  kind: string;
  /** How hospitals name what they measure; whatever says more may ask for something else. */
  names: string;
  /** What somebody can have. */
  least: number;
  most: number;
  /** Names that mean something else as often, */
  short?: string;
  /** and surely do where one of these stands beside them: "ER, PR" of a tumour, "PR, QRS" of an ECG, "R, L" of two pupils. */
  notBeside?: RegExp;
}

const VITALS: readonly Vital[] = [
  {
    kind: 'heart-rate',
    names: 'pulse(?: rate)?|heart rate|hr',
    least: 15,
    most: 300,
    short: 'pr?',
    notBeside: /^(?:pulse(?: rate)?|heart rate|hr|er|qrs|qtc?)$/,
  },
  {
    kind: 'respiratory-rate',
    names: 'resp(?:irat(?:ory|ion))? rate|resp(?:iration)?s?|breathing(?: rate)?|breaths|rr',
    least: 2,
    most: 150,
    short: 'r',
    notBeside: /^l(?:eft)?$/,
  },
  {
    kind: 'oxygen-saturation',
    names: 'sp?[ao]o?2|(?:o2|oxygen) sat(?:uration|s)?|saturation|sats',
    least: 30,
    most: 100,
  },
  { kind: 'temperature', names: 'temp(?:erature)?', least: 25, most: 45, short: 't', notBeside: /^n$/ },
  { kind: 'systolic', names: ofPressure('systolic'), least: 30, most: 300 },
  { kind: 'diastolic', names: ofPressure('diastolic'), least: 10, most: 200 },
];
const PRESSURE = /^(?:bp|blood pressure)$/;
const NAMES = VITALS.flatMap(({ names, short }) => [names, short ?? []].flat()).join('|');
/** One line for several of them: "Vital signs", "BP, PR, T". */
const SEVERAL = new RegExp(
  `^(?:vital(?: sign)?s?|tpr|bp|blood pressure|(?=.* )(?:(?:bp|tpr|${NAMES})(?: |$))+)$`,
);
const OF_VITALS = /\b(?:vitals?|observations?|obs|tpr)\b/i;

/** In which unit, where and how it is measured: "Pulse (bpm)", "Axillary temperature, °C", "SpO₂ on room air". */
const BESIDE =
  /\b(?:in|per minute|bpm|beats|mm ?hg|deg(?:rees)?|celsius|fahrenheit|[o0]?[cf]|body|axillary|axilla|oral|rectal|tympanic|(?:(?:on|in) (?:room )?|room )air(?! temp)|on (?:oxygen|ra)|radial|apical|(?:at )?rest(?:ing)?|sitting|lying|(?:left|right) arm)\b/g;

const nameOf = ({ label }: Asked) =>
  asText(label)
    .toLowerCase()
    .replace(/₂/g, '2')
    .replace(/\b([bp])[./]([pr])\b/g, '$1$2')
    .replace(/(?:\/|per) ?min\b/g, ' per minute')
    .replace(/[^a-z0-9]+/g, ' ')
    .replace(BESIDE, ' ')
    .replace(/ +/g, ' ')
    .trim();

const IN_FULL = VITALS.map(({ kind, names }) => ({ kind, label: named(names) }));
const IN_SHORT = VITALS.flatMap(vital =>
  vital.short ? { ...vital, label: new RegExp(`^(?:${vital.short})$`) } : [],
);

const kindOf = (field: Asked) => IN_FULL.find(({ label }) => label.test(nameOf(field)))?.kind;
const shortFor = (field: Asked) => IN_SHORT.find(({ label }) => label.test(nameOf(field)));
const isPossible = (kind: string, value: number) =>
  VITALS.some(each => each.kind === kind && value >= each.least && value <= each.most);

const WISHED = String.raw`target|goal|limit|settings?\b|\b(?:notify|inform|call|if|donor|last (?:visit|admission|time))\b`;
/** What a doctor wants to be called for, or what a machine is told to do, nobody has measured. */
const IS_NO_READING = new RegExp(
  String.raw`${WISHED}|highest|maximum|\b(?:average|mean|normal|expected)\b`,
  'i',
);

/** "PR" is a pulse among other vital signs, or where only a number fits; elsewhere it may be a finding of the rectum. */
function isShortName(field: Asked, part: string, beside: readonly Asked[]): boolean {
  const vital = shortFor(field);
  const others = beside.map(nameOf);
  const isCounted = field.type === 'number' && nameOf(field) === 'pr';
  return (
    vital !== undefined &&
    !others.some(name => vital.notBeside?.test(name)) &&
    (isCounted || OF_VITALS.test(part) || others.some(name => PRESSURE.test(name)) || beside.some(kindOf))
  );
}

/** Whether a hospital's own question is for vital signs of now. */
export const asksForVital = (field: Asked, part = '', beside: readonly Asked[] = []): boolean =>
  !isOfBefore(part) &&
  !IS_NO_READING.test(part) &&
  ((['number', 'text'].includes(field.type) &&
    (kindOf(field) !== undefined || isShortName(field, part, beside))) ||
    (['text', 'textarea'].includes(field.type) && SEVERAL.test(nameOf(field))));

/** "82 % on air", but neither "60-100", "90 / 60" nor "20 ml". */
const NUMBER = String.raw`(\d+(?:[.,]\d+)?)(?!\s*[\d.,/–-]*\d|\s*\/\s*\d|\s*(?:ml|ms|[cm]m)\b(?! ?hg))`;
const BOTH_PRESSURES = String.raw`(\d{2,3})\s*\/\s*(\d{2,3})\b`;
const FIRST_NUMBER = new RegExp(String.raw`^\s*${NUMBER}`);
const FIRST_PRESSURES = new RegExp(String.raw`^\s*${BOTH_PRESSURES}`);
const after = (names: string, number: string) =>
  new RegExp(`(?<![a-z0-9])(?:${names})[^a-z0-9\\n]*${number}`, 'g');
const PRESSURES_BY_NAME = after('b[./]?p|blood pressure', BOTH_PRESSURES);
const BY_NAME = VITALS.map(({ kind, names, short }) => ({
  kind,
  told: after([names, short ?? []].flat().join('|'), NUMBER),
}));

function measured(kind: string, written = ''): Readonly<Record<string, number>> | undefined {
  const typed = typedNumber(written) ?? Number.NaN;
  // Some wards measure in Fahrenheit.
  const value = kind === 'temperature' && typed > 50 ? Math.round(((typed - 32) * 50) / 9) / 10 : typed;
  return isPossible(kind, value) ? { [kind]: value } : undefined;
}

function pressureOf([, ...halves]: readonly string[]): Readonly<Record<string, number>> | undefined {
  const [systolic = 0, diastolic = 0] = halves.map(Number);
  // "12/05" is a day.
  return isPossible('systolic', systolic) && isPossible('diastolic', diastolic)
    ? { systolic, diastolic }
    : undefined;
}

/** A free text tells of them as well. */
const OF_OTHERS = new RegExp(String.raw`${WISHED}|fo?etal|\b(?:baby|mother)`, 'i');

/** Where names stand before the numbers: "BP 90/60, PR 120, T 38.5". What was measured last stands last. */
function toldByName(answer: string): Readonly<Record<string, number>> | undefined {
  const text = answer
    .toLowerCase()
    .replace(/₂/g, '2')
    .split(/[;\n]|\.\s/)
    .filter(part => !OF_OTHERS.test(part))
    .join('\n')
    // Two numbers stay apart.
    .replace(BESIDE, '·');
  const found = [
    ...[...text.matchAll(PRESSURES_BY_NAME)].map(pressureOf),
    ...BY_NAME.flatMap(({ kind, told }) =>
      [...text.matchAll(told)].map(([, written]) => measured(kind, written)),
    ),
  ];
  return found.some(Boolean) ? Object.assign({}, ...found) : undefined;
}

/** What was measured, by its kind: `{ 'heart-rate': 88 }`, `{ systolic: 120, diastolic: 80 }`. */
export function vitalsIn(answer: unknown, field: Asked): Readonly<Record<string, number>> | undefined {
  const text = asText(answer);
  const kind = kindOf(field) ?? shortFor(field)?.kind;
  const alone = kind
    ? measured(kind, FIRST_NUMBER.exec(text)?.[1])
    : pressureOf(FIRST_PRESSURES.exec(text) ?? []);
  const byName = /[a-z]/i.test(text) ? toldByName(text) : undefined;
  return alone || byName ? { ...byName, ...alone } : undefined;
}
