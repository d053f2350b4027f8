import { asNumber, asText, isRecord } from '#core/kit/answers';

/** Within what a value is usual, and from where on somebody has to hear of it at once. */
export interface ResultRange {
  low?: number;
  high?: number;
  criticalLow?: number;
  criticalHigh?: number;
}
/** Servers leave ends out, or send `null` or a text. */
type SentRange = Readonly<Partial<Record<keyof ResultRange, unknown>>>;

export type ResultFlag = 'CRITICAL LOW' | 'CRITICAL HIGH' | 'LOW' | 'HIGH' | 'NORMAL';

const TINY = 1e-9;
const nudge = (number: number) => TINY * Math.max(1, Math.abs(number));

const POWER = /[x×*]\s*10\s*\^?\s*\d+/i;
/** Digits behind a letter belong to a name or a code: "CD4", "LAB260104". */
const NUMBER = /(?<![\d.\p{L}])-?(?:\d+(?:\.\d+)?|\.\d+)/gu;

/** The one number that a result says: "<0.5" lies below 0.5. "120/80" holds two, and "1:80" is a dilution. */
function measuredNumber(value: unknown): number | undefined {
  const text = asText(value).trim().replace(POWER, '');
  const numbers = text.match(NUMBER) ?? [];
  const number = numbers.length === 1 ? asNumber(numbers[0]) : undefined;
  if (number === undefined) return undefined;
  if (/^[<≤]/.test(text)) return number - (text.startsWith('<') ? nudge(number) : 0);
  return /^>/.test(text) ? number + nudge(number) : number;
}

const BETWEEN = /(-?\d+(?:\.\d+)?)\s*(?:[-–]|to)\s*(-?\d+(?:\.\d+)?)/i;
const ONE_END = /(up to|below|under|from|above|over|[<≤>≥]=?)\s*(-?\d+(?:\.\d+)?)/i;

/** A range as people write it: "3.5 - 5.1", "up to 2", "<5", "from 10". */
export function rangeIn(text: unknown): ResultRange {
  // The patient is a child, of whom it says nothing.
  if (/\badults?\b/i.test(asText(text))) return {};
  const [, low, high] = BETWEEN.exec(asText(text)) ?? [];
  if (low !== undefined && high !== undefined) return { low: Number(low), high: Number(high) };
  const [, sign = '', end] = ONE_END.exec(asText(text)) ?? [];
  if (end === undefined) return {};
  const limit = Number(end);
  const word = sign.toLowerCase();
  if (['<', 'below', 'under'].includes(word)) return { high: limit - nudge(limit) };
  if (['>', 'above', 'over'].includes(word)) return { low: limit + nudge(limit) };
  return word === 'up to' || /[<≤]/.test(word) ? { high: limit } : { low: limit };
}

/** The same range in words; empty where there is none. */
export function rangeText(range: unknown): string {
  if (!isRecord(range)) return asText(range).trim();
  const [low, high] = [asNumber(range.low), asNumber(range.high)];
  if (low !== undefined && high !== undefined) return `${low} - ${high}`;
  return high !== undefined ? `up to ${high}` : low !== undefined ? `from ${low}` : '';
}

/**
 * How a value stands to its range; nothing where the two can't be compared. The critical limits count by
 * themselves, also where no range is known.
 */
export function judge(value: unknown, range: SentRange): ResultFlag | undefined {
  const number = measuredNumber(value);
  if (number === undefined) return undefined;
  const [low, high] = [asNumber(range.low), asNumber(range.high)];
  const [criticalLow, criticalHigh] = [asNumber(range.criticalLow), asNumber(range.criticalHigh)];
  if (criticalLow !== undefined && number <= criticalLow) return 'CRITICAL LOW';
  if (criticalHigh !== undefined && number >= criticalHigh) return 'CRITICAL HIGH';
  if (low !== undefined && number < low) return 'LOW';
  if (high !== undefined && number > high) return 'HIGH';
  return low === undefined && high === undefined ? undefined : 'NORMAL';
}
