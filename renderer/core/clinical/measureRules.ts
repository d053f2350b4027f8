import { counted } from '#core/display/counts';
import { NOT_A_NUMBER, readNumber, type TypedNumber, typedNumber } from '#core/kit/typedNumber';
import type { VitalJudgement } from './vitalLimits';

/** The same reader under the name of measured values. */
export const typedMeasure = typedNumber;

/** Both ends belong to it. */
export type MeasureRange = readonly [least: number, most: number];

/** One thing that is measured: a row of a table that a screen keeps beside itself. */
export interface MeasureField {
  key: string;
  label: string;
  /** The one unit of the field, shown in it. */
  unit: string;
  /** Of a value that is typed: 1 for whole numbers, the usual, 0.1 for one decimal. */
  step?: number;
  placeholder?: string;
  /** Fields of one group stand together under its title. */
  group?: string;
  /** Outside it the value is asked back, and saved all the same. */
  typical?: MeasureRange;
  /** What a living person can have: anything else was mistyped and is refused. */
  hard?: MeasureRange;
  /** Judges by age in place of `typical`. */
  judge?: (value: number) => VitalJudgement | undefined;
  /** What has to be answered before such a value is saved; empty for all others. */
  asks?: (value: number) => string;
  /** Only what somebody typed: such a field may hold "mode" or a note. */
  options?: readonly { value: string; label: string }[];
  /** The value behind a word that instruments show in place of a number. */
  wordValue?: (text: string) => number | undefined;
  /** A remark beside the values, in any words. */
  isText?: boolean;
}

export type MeasureCheck =
  | { state: 'empty' }
  | { state: 'fine'; value: number }
  | { state: 'unusual'; value: number; message: string; tone: 'warning' | 'critical' }
  | { state: 'refused'; message: string };

const rangeText = ([least, most]: MeasureRange) => `${least}–${most}`.replaceAll('-', '−');

/** What a typed text means: empty is not zero, impossible is refused, rare is asked back. */
export function checkMeasure(field: MeasureField, text: string): MeasureCheck {
  if (text.trim() === '') return { state: 'empty' };
  const { hard, typical, step = 1, judge } = field;
  const word = field.wordValue?.(text);
  const read: TypedNumber = word === undefined ? readNumber(text) : { state: 'number', value: word };
  if ('message' in read && read.message !== NOT_A_NUMBER) return { state: 'refused', message: read.message };
  const value = read.state === 'number' ? read.value : undefined;
  const isOutside = (range?: MeasureRange) =>
    range !== undefined && value !== undefined && (value < range[0] || value > range[1]);
  if (value === undefined)
    return { state: 'refused', message: hard ? `Must be ${rangeText(hard)}` : NOT_A_NUMBER };
  if (word === undefined && isOutside(hard))
    return { state: 'refused', message: `Must be ${rangeText(hard!)}` };
  const judgement = judge?.(value);
  if (judgement?.text)
    return { state: 'unusual', value, message: judgement.text, tone: judgement.tone as 'warning' };
  // "7.2" is more often a slipped 72 than a measured half.
  if (Number.isInteger(step) && !Number.isInteger(value))
    return { state: 'unusual', value, message: 'Usually a whole number', tone: 'warning' };
  if (!judge && isOutside(typical))
    return { state: 'unusual', value, message: `Outside typical ${rangeText(typical!)}`, tone: 'warning' };
  return { state: 'fine', value };
}

/** What was typed into the fields, by their keys. */
export type MeasureTexts = Readonly<Record<string, string>>;

/** What goes to the server: only what somebody entered. A measured 0 does. */
export function enteredMeasures(
  fields: readonly MeasureField[],
  texts: MeasureTexts,
): Record<string, number | string> {
  const values: Record<string, number | string> = {};
  for (const field of fields) {
    const text = texts[field.key] ?? '';
    const isFree = Boolean(field.options || field.isText);
    const check = isFree ? undefined : checkMeasure(field, text);
    if (isFree && text.trim()) values[field.key] = text.trim();
    if (check && 'value' in check) values[field.key] = check.value;
  }
  // The number behind a word would look measured: the remark says what the instrument has shown.
  const remark = fields.find(({ isText }) => isText)?.key;
  const shown = fields
    .filter(({ key, wordValue }) => wordValue?.(texts[key] ?? '') !== undefined)
    .map(({ key, label }) => `${label}: the meter showed ${texts[key]!.trim().toUpperCase()}`);
  if (remark && shown.length > 0) values[remark] = [...shown, values[remark]].filter(Boolean).join('. ');
  return values;
}

/** How many fields hold something, and how many of them can't be saved. */
export function countMeasures(fields: readonly MeasureField[], texts: MeasureTexts) {
  const typed = fields.filter(field => (texts[field.key] ?? '').trim() !== '');
  const refused = typed.filter(
    field => !field.options && !field.isText && checkMeasure(field, texts[field.key]!).state === 'refused',
  );
  return { entered: typed.length, refused: refused.length };
}

const values = (count: number) => counted(count, 'value');

/** What stands beside the button that saves. */
export const measureStatus = ({ entered, refused }: { entered: number; refused: number }): string => {
  if (refused > 0) return `${values(refused)} out of range`;
  return entered > 0 ? `${values(entered)} ready to save` : 'Enter at least one value';
};
