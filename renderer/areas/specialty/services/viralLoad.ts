import { readNumber } from '#core/kit/typedNumber';

/** Copies/mL; what a laboratory can't find any more stands below its limit. */
export interface ViralLoadValue {
  valueNum?: number;
  belowLimit: boolean;
}

export const VIRAL_LOAD_BANDS = {
  undetectable: 'Undetectable',
  low_level: 'Low-level',
  not_suppressed: 'Not suppressed',
};
export type ViralLoadBand = keyof typeof VIRAL_LOAD_BANDS;

export const SUPPRESSED_BELOW = 1000;
const UNDETECTABLE_BELOW = 50;

export function viralLoadBand({ valueNum, belowLimit }: ViralLoadValue): ViralLoadBand | undefined {
  if (valueNum === undefined) return belowLimit ? 'undetectable' : undefined;
  // "< 400" says that it is at most 400, and no more.
  if (valueNum < UNDETECTABLE_BELOW || (belowLimit && valueNum <= UNDETECTABLE_BELOW)) return 'undetectable';
  return valueNum < SUPPRESSED_BELOW ? 'low_level' : 'not_suppressed';
}

const NOT_DETECTED = /^(target )?(not detected|undetect(ed|able)|nd|tnd)\.?$/i;
/** Copies are whole: three digits behind a point can only part thousands, or be a slip. */
const PARTED = /^\d{1,3}([.,]\d{3})+$/;

const askBack = (typed: string) =>
  `Write ${typed.replace(/[.,]/g, '')} without a point or comma, or the right number.`;

/** A measured value, such as CD4 cells. They are whole, too: "1.200" is asked back. */
export function readMeasured(text: string): { value?: number; problem?: string } {
  const typed = text.trim();
  if (typed === '') return {};
  if (PARTED.test(typed)) return { problem: askBack(typed) };
  const read = readNumber(typed);
  return read.state === 'number' && read.value >= 0 ? { value: read.value } : { problem: 'Write a number.' };
}

/** Laboratories write 4.2 beside 15,800 copies. No machine counts less than ten of them, and none a part of one. */
const isLogarithm = (value: number): boolean => value > 0 && (value < 10 || !Number.isInteger(value));

const askCopies = (typed: string, value: number): string =>
  value < 10
    ? `Write the copies: if ${typed} is their logarithm, they are ${Number((10 ** value).toPrecision(3)).toLocaleString('en')}.`
    : 'Copies are whole numbers.';

/**
 * What a typed viral load means. "12.000" may be twelve thousand or twelve, which would be undetectable: it is asked back.
 */
export function readViralLoad(text: string): { value?: ViralLoadValue; problem?: string } {
  const typed = text.trim().replace(/\s*(copies\s*\/\s*ml|cp\/ml)$/i, '');
  if (typed === '') return {};
  if (NOT_DETECTED.test(typed)) return { value: { belowLimit: true } };
  const belowLimit = typed.startsWith('<');
  const number = typed.replace(/^<\s*/, '').replace(/(?<=\d) (?=\d{3}\b)/g, '');
  if (PARTED.test(number)) return { problem: askBack(number) };
  const read = readNumber(number);
  if (read.state === 'number' && isLogarithm(read.value)) return { problem: askCopies(number, read.value) };
  if (read.state === 'number' && read.value >= 0) return { value: { valueNum: read.value, belowLimit } };
  return { problem: 'Write a number, "<20" or "Not detected".' };
}

/** "12,000 copies/mL", "< 20", "Not detected"; a dash where there is none. */
export function formatViralLoad(result: Partial<ViralLoadValue> | undefined): string {
  const value = result?.valueNum?.toLocaleString('en');
  if (result?.belowLimit) return value ? `< ${value}` : 'Not detected';
  return value ? `${value} copies/mL` : '—';
}
