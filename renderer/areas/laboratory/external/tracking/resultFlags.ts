export type ResultFlag = 'N' | 'L' | 'H' | 'A' | 'LL' | 'HH';

const NUMBER = /-?(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+|,\d{1,2}(?!\d))?|-?\.\d+/;
const THOUSANDS = /(\d),(?=\d{3}(?:\D|$))/g;

const toNumber = (text: string): number => Number(text.replace(THOUSANDS, '$1').replace(',', '.'));

/** The first number of a value: "250 x10^9/L" is 250. "<0.5" lies below 0.5, and ">500" above 500. */
function numberIn(text: string): number | undefined {
  const found = NUMBER.exec(text)?.[0];
  if (!found) return undefined;
  const number = toNumber(found);
  const nudge = 1e-9 * Math.max(1, Math.abs(number));
  if (/^\s*[<≤]/.test(text)) return number - nudge;
  return /^\s*[>≥]/.test(text) ? number + nudge : number;
}

const plain = (text: string) => text.toLowerCase().replace(/[\s_-]/g, '');

const BETWEEN = /(-?\d+(?:\.\d+)?)\s*[-–to]+\s*(-?\d+(?:\.\d+)?)/;
const LIMIT = /^(<=|≤|<|>=|≥|>)\s*(-?\d+(?:\.\d+)?)/;

function flagBetween(value: number, low: number, high: number): ResultFlag {
  // A little less than half: 3.9 - 0.8 is not quite 3.1 to a computer.
  const half = ((high - low) / 2) * (1 - 1e-9);
  if (half > 0 && value <= low - half) return 'LL';
  if (half > 0 && value >= high + half) return 'HH';
  return value < low ? 'L' : value > high ? 'H' : 'N';
}

function flagAtLimit(value: number, sign: string, limit: number): ResultFlag {
  if (sign === '<') return value >= limit ? 'H' : 'N';
  if (sign === '>') return value <= limit ? 'L' : 'N';
  return /[<≤]/.test(sign) ? (value > limit ? 'H' : 'N') : value < limit ? 'L' : 'N';
}

/** How a typed value stands to a typed range; nothing where the two cannot be compared. */
export function deriveResultFlag(valueText: string, rangeText: string): ResultFlag | undefined {
  const [value, range] = [valueText.trim(), rangeText.trim()];
  if (!value || !range) return undefined;
  const number = numberIn(value);
  if (!/\d/.test(range)) {
    if (number !== undefined) return undefined;
    return plain(value) === plain(range) ? 'N' : 'A';
  }
  if (number === undefined) return undefined;
  const numbers = range.replace(THOUSANDS, '$1');
  const between = BETWEEN.exec(numbers);
  if (between) return flagBetween(number, Number(between[1]), Number(between[2]));
  const limit = LIMIT.exec(numbers);
  return limit ? flagAtLimit(number, limit[1]!, Number(limit[2])) : undefined;
}
