export type ResultFlag = 'N' | 'L' | 'H' | 'A' | 'LL' | 'HH';

const THOUSANDS = /(?<![\d.,])[1-9]\d{0,2}(?:,\d{3})+(?![\d,])/g;

/** "1,200" is 1200, and "5,6" is 5.6. */
const withPoints = (text: string): string =>
  text.replace(THOUSANDS, number => number.replaceAll(',', '')).replace(/(\d),(?=\d)/g, '$1.');

/** The first number of a value: "250 x10^9/L" is 250. "<0.5" lies below 0.5, and ">500" above 500. */
function numberIn(text: string): number | undefined {
  const found = /-?(?:\d+(?:\.\d+)?|\.\d+)/.exec(text)?.[0];
  if (!found) return undefined;
  const number = Number(found);
  const nudge = 1e-9 * Math.max(1, Math.abs(number));
  if (/^\s*[<≤]/.test(text)) return number - nudge;
  return /^\s*[>≥]/.test(text) ? number + nudge : number;
}

const plain = (text: string) => text.toLowerCase().replace(/[\s_-]/g, '');

const BETWEEN = /(-?\d+(?:\.\d+)?)\s*[-–to]+\s*(-?\d+(?:\.\d+)?)/;
const LIMIT = /^(<=|≤|<|>=|≥|>)\s*(-?\d+(?:\.\d+)?)/;
/** "1:80" is a dilution: which of two is the stronger one depends on the test. */
const DILUTION = /\d\s*:\s*\d/;
/** Between the two ends of "5-10 cells". */
const SPAN = /(?<=\d)\s*(?:-|–|to)\s*(?=\d)/;

function flagBetween(value: number, low: number, high: number): ResultFlag | undefined {
  if (low > high) return undefined;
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

function flagOf(value: string, range: string): ResultFlag | undefined {
  const number = numberIn(value);
  if (number === undefined) return undefined;
  const between = BETWEEN.exec(range);
  if (between) return flagBetween(number, Number(between[1]), Number(between[2]));
  const limit = LIMIT.exec(range);
  return limit ? flagAtLimit(number, limit[1]!, Number(limit[2])) : undefined;
}

/** How a typed value stands to a typed range; nothing where the two cannot be compared. */
export function deriveResultFlag(valueText: string, rangeText: string): ResultFlag | undefined {
  const value = withPoints(valueText.trim());
  const range = withPoints(rangeText.trim());
  if (!value || !range || DILUTION.test(value) || DILUTION.test(range)) return undefined;
  if (!/\d/.test(range)) {
    if (numberIn(value) !== undefined) return undefined;
    return plain(value) === plain(range) ? 'N' : 'A';
  }
  const [flag, ...others] = value.split(SPAN).map(end => flagOf(end, range));
  return others.every(other => other === flag) ? flag : undefined;
}
