import { timeNow } from '../kit/dates';
import { convertTest } from './testFacts';

/** A result as far as the kidneys need it. */
interface Measured {
  testName: string;
  value: unknown;
  unit?: string;
  resultedAt?: string;
  /** Of outside laboratories nobody knows more than that it was taken after this. */
  orderedAt?: string;
  /** Its instrument has measured wrongly. */
  isDoubtful?: boolean;
}

interface Person {
  ageDays?: number;
  sex?: unknown;
  /** Only children's kidneys are reckoned by it. */
  heightCm?: number;
}

/** How well the kidneys work, in mL per minute for a body of usual size, and when that was measured. */
export interface KidneyFunction {
  eGFR: number;
  at: string;
  /** What the newest result says, where that one may be wrong. */
  doubtful?: number;
}

const YEAR = 365.25;
const DAY = 86_400_000;
const IS_CREATININE =
  /^((serum|plasma|blood|s\.?)[ -])?crea(t(inine)?)?\b(?!.*(ratio|clearance|urine|kinase))/i;
const IS_RATE = /\be-?gfr\b|glomerular filtration/i;

export const tellsOfKidneys = (testName: string): boolean =>
  IS_CREATININE.test(testName) || IS_RATE.test(testName);

/**
 * From creatinine in µmol/L. Adults: CKD-EPI 2021; children by their height: Schwartz 2009. While the kidneys are failing the
 * true value is lower.
 */
export function filtrationRate(creatinine: number, { ageDays, sex, heightCm }: Person): number | undefined {
  const mg = convertTest('creatinine', creatinine, 'µmol/L', 'mg/dL');
  // In the first weeks they are as weak in health, and the doses for newborns allow for it.
  if (!mg || ageDays === undefined || ageDays < 28) return undefined;
  const years = ageDays / YEAR;
  if (years < 18) return heightCm ? Math.round((0.413 * heightCm) / mg) : undefined;
  const isFemale = /^f/i.test(String(sex ?? ''));
  const usual = isFemale ? 0.7 : 0.9;
  const share = mg / usual;
  const rate =
    142 *
    Math.min(share, 1) ** (isFemale ? -0.241 : -0.302) *
    Math.max(share, 1) ** -1.2 *
    0.9938 ** years *
    (isFemale ? 1.012 : 1);
  return Math.round(rate);
}

/** Where nobody can tell which of them was taken last, the worse one holds. */
function newestOf<T extends { eGFR: number; at: string; from: string }>(found: readonly T[]): T | undefined {
  const since = found.map(({ from }) => from).reduce((a, b) => (a > b ? a : b), '');
  return found.filter(({ at }) => at >= since).sort((a, b) => a.eGFR - b.eGFR)[0];
}

/**
 * What the newest result of the last year says; nothing where there is none. One that may be wrong counts only where
 * there is no other.
 */
export function kidneyFunctionIn(
  results: readonly Measured[],
  person: Person,
  now = timeNow(),
): KidneyFunction | undefined {
  const found = results
    .filter(({ testName }) => tellsOfKidneys(testName))
    .flatMap(({ testName, value, unit = '', resultedAt = '', orderedAt, isDoubtful = false }) => {
      const text = String(value ?? '')
        .replace(/(?<=\d),(?=\d{3}\b)/g, '')
        .replace(/(?<=\d),(?=\d)/, '.');
      const number = Number(/\d+(?:\.\d+)?/.exec(text)?.[0]);
      const age = (now.getTime() - Date.parse(resultedAt)) / DAY;
      if (!(number > 0) || !(age < YEAR)) return [];
      const taken = { at: resultedAt, from: orderedAt ?? resultedAt, isDoubtful };
      if (IS_RATE.test(testName)) return [{ eGFR: Math.round(number), ...taken }];
      const creatinine = convertTest('creatinine', number, unit || 'µmol/L', 'µmol/L');
      const eGFR = creatinine && filtrationRate(creatinine, person);
      return eGFR ? [{ eGFR, ...taken }] : [];
    });
  const newest = newestOf(found);
  if (!newest) return undefined;
  const { eGFR, at } = newestOf(found.filter(({ isDoubtful }) => !isDoubtful)) ?? newest;
  return newest.isDoubtful ? { eGFR, at, doubtful: newest.eGFR } : { eGFR, at };
}
