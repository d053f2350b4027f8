import { asText } from '#core/kit/answers';
import { type DateValue, parseMoment, timeNow } from '#core/kit/dates';

/**
 * Likely weight (kg) and height (cm): age in days, then boys' weight and height and girls': ask below / median / ask
 * above, 4 standard deviations away (weight from 11 years: 3 upwards). Between the rows it goes in a straight line.
 * Sources: WHO Child Growth Standards 2006 and Reference 2007, weight from 11 years CDC 2000. A hospital's physician
 * has to confirm them before use.
 */
const GROWTH = `
0 1.7/3.3/5.7 42/50/57 1.7/3.2/5.4 42/49/57
7 1.9/3.5/6 44/51/59 1.8/3.3/5.7 43/50/58
14 2/3.8/6.4 45/52/60 1.9/3.6/6.1 44/52/59
30 2.5/4.5/7.4 47/55/62 2.3/4.2/7.1 46/54/61
61 3.3/5.6/8.9 50/58/66 3/5.1/8.5 49/57/65
91 3.9/6.4/10 53/61/70 3.5/5.8/9.6 51/60/68
122 4.4/7/10.9 56/64/72 3.9/6.4/10.6 53/62/71
183 5.1/7.9/12.2 59/68/76 4.5/7.3/12 57/66/75
274 5.7/8.9/13.6 63/72/81 5.1/8.2/13.7 60/70/80
365 6.2/9.6/14.8 66/76/85 5.6/8.9/15 64/74/84
548 7/10.9/17 71/82/93 6.4/10.2/17.3 69/81/92
730 7.7/12.1/19.2 76/88/100 7.2/11.5/19.6 73/86/99
1096 8.9/14.3/23 81/96/111 8.6/13.9/24 80/95/110
1461 10/16.3/28 87/103/120 9.7/16.1/30 86/103/120
1826 10.9/18.3/32 91/110/128 10.6/18.2/35 90/109/128
2192 12.5/20.5/37 96/116/136 12/20.2/41 95/115/136
2557 14/22.9/43 101/122/143 13.1/22.4/48 99/121/143
2922 15.4/25.4/51 105/127/150 14.4/25/56 103/127/150
3287 16.8/28.1/61 109/133/157 16/28.2/66 108/132/157
3652 18.2/31.2/74 112/138/163 17.9/31.9/78 113/139/164
4018 20/35.7/84 116/143/170 19.8/37/84 118/145/172
4383 22/40.3/91 121/149/177 22/41.5/91 124/151/179
4748 24/45.4/97 126/156/186 25/45.7/97 129/156/184
5114 27/50.8/104 132/163/194 28/49.2/104 132/160/188
5479 31/56.1/111 138/169/200 31/51.9/111 134/162/189
5844 35/60.7/118 142/173/204 34/53.8/118 135/163/190
6209 39/64.4/127 145/175/206 36/55.1/127 136/163/190
6574 41/67.1/133 146/176/206 37/56.1/133 137/163/189
`;

type Range = readonly [askBelow: number, median: number, askAbove: number];
type What = 'weight' | 'height';

/** A rule of thumb: beyond these an adult's figure was more often mistyped than measured. */
const ADULT: Readonly<Record<What, Range>> = { weight: [35, 70, 150], height: [135, 165, 200] };
const ADULT_DAYS = 6575;
const COLUMN = { weight: 0, height: 1 };

let rows: { days: number; ranges: Range[] }[] | undefined;
const readRows = () =>
  GROWTH.trim()
    .split('\n')
    .map(line => {
      const [days, ...cells] = line.split(' ');
      return {
        days: Number(days),
        ranges: cells.map(cell => cell.split('/').map(Number) as unknown as Range),
      };
    });

export interface GrowingPerson {
  /** On the day of the measurement. */
  ageDays?: number;
  /** Without it the limits of both hold. */
  sex?: unknown;
  /** In a newborn unit: a baby of 24 weeks weighs 600 g. */
  isPremature?: boolean;
}

/** What somebody of this age usually weighs or measures, with the limits beyond which one asks. */
function usualGrowth(what: What, { ageDays, sex, isPremature }: GrowingPerson): Range {
  if (ageDays === undefined || ageDays >= ADULT_DAYS) return ADULT[what];
  rows ??= readRows();
  const next = Math.max(1, rows.findIndex(({ days }) => days > ageDays) || 1);
  const [from, to] = [rows[next - 1]!, rows[next] ?? rows.at(-1)!];
  const share = to.days === from.days ? 0 : Math.min(1, (ageDays - from.days) / (to.days - from.days));
  const at = (column: number, part: number) =>
    from.ranges[column]![part]! + share * (to.ranges[column]![part]! - from.ranges[column]![part]!);
  const word = asText(sex).toLowerCase();
  const [boys, girls] = [COLUMN[what], COLUMN[what] + 2];
  const columns = /^m/.test(word) ? [boys] : /^f/.test(word) ? [girls] : [boys, girls];
  const all = (part: number) => columns.map(column => at(column, part));
  const askBelow = isPremature && what === 'weight' ? 0.4 : Math.min(...all(0));
  return [askBelow, all(1).reduce((sum, each) => sum + each, 0) / columns.length, Math.max(...all(2))];
}

/** At which age half of all children weigh as much: of somebody whose age nobody knows, it tells which doses are meant. */
export function usualAgeAt(weightKg: number): number {
  rows ??= readRows();
  return (
    rows.find(({ ranges }) => (ranges[COLUMN.weight]![1] + ranges[COLUMN.weight + 2]![1]) / 2 >= weightKg)
      ?.days ?? ADULT_DAYS
  );
}

const counted = (number: number, unit: string) => `${number}\u00A0${unit}${number === 1 ? '' : 's'}`;

function ageWords(days: number): string {
  if (days < 31) return counted(Math.round(days), 'day');
  const months = Math.floor(days / 30.4375);
  return months < 24 ? counted(Math.max(1, months), 'month') : counted(Math.floor(days / 365.25), 'year');
}

const DAY = 86_400_000;
const tidy = (value: number) => Number(value.toPrecision(2 + Number(value >= 100)));

export interface FormerMeasure {
  value: number;
  at: DateValue;
}

/** Somebody's weight can change by this share; water and puberty do more, so it is only asked back. */
function likelyChange(what: What, person: GrowingPerson, days: number): { expected: number; share: number } {
  const { ageDays } = person;
  if (ageDays === undefined || ageDays >= ADULT_DAYS) {
    if (what === 'height') return { expected: 1, share: 0.02 };
    return { expected: 1, share: days <= 7 ? 0.05 : days <= 31 ? 0.1 : Infinity };
  }
  const then = usualGrowth(what, { ...person, ageDays: Math.max(0, ageDays - days) });
  return { expected: usualGrowth(what, person)[1] / then[1], share: 0.15 };
}

/** How long ago the former one was measured. */
const daysSince = (last: FormerMeasure | null | undefined, now: Date): number | undefined => {
  const at = parseMoment(last?.at);
  return at && Math.max(0, (now.getTime() - at.getTime()) / DAY);
};

const unitOf = (what: What) => (what === 'weight' ? 'kg' : 'cm');

/** "Weight 32 kg at 1 day?" with what it is compared with. */
function questionAbout(
  what: What,
  value: number,
  { ageDays }: GrowingPerson,
  usual?: Range,
  last?: FormerMeasure | null,
): string {
  const unit = unitOf(what);
  const age = ageDays === undefined ? '' : ` at ${ageWords(ageDays)}`;
  return [
    `${what === 'weight' ? 'Weight' : 'Height'} ${value}\u00A0${unit}${age}?`,
    usual && `Usual are ${tidy(usual[0])} to ${tidy(usual[2])}\u00A0${unit}.`,
    last && `The last was ${last.value}\u00A0${unit}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/**
 * The question that a weight or a height raises, which is saved all the same; empty when it is a likely one.
 *
 *     askAboutGrowth('weight', 32, { ageDays: 1 })   // "Weight 32 kg at 1 day? Usual are 1.7 to 5.7 kg."
 */
export function askAboutGrowth(
  what: What,
  value: number,
  person: GrowingPerson,
  last?: FormerMeasure | null,
  now = timeNow(),
): string {
  const usual = usualGrowth(what, person);
  const isRare = value < usual[0] || value > usual[2];
  const days = daysSince(last, now);
  let isJump = false;
  if (last && days !== undefined) {
    const { expected, share } = likelyChange(what, person, days);
    isJump = Math.abs(value / (last.value * expected) - 1) > share;
  }
  return isRare || isJump ? questionAbout(what, value, person, isRare ? usual : undefined, last) : '';
}

/** So many times more or less than expected is a slipped point or digit. Nobody's height halves. */
const SLIP: Readonly<Record<What, number>> = { weight: 2, height: 1.25 };
/** In a newborn unit, where babies of 24 weeks lie. */
const SMALLEST_KG = 0.8;

/**
 * The question that has to be answered before the value is saved, since it can hardly be: more than twice or less than half
 * of the last weight, or of the usual one where nobody was weighed before. What `askAboutGrowth` asks besides is water more
 * often than a slip.
 */
export function askAboutSlip(
  what: What,
  value: number,
  person: GrowingPerson,
  last?: FormerMeasure | null,
  now = timeNow(),
): string {
  const usual = usualGrowth(what, person);
  const days = daysSince(last, now);
  // A child that was last weighed at birth weighs three times as much after a year.
  const grown = days === undefined ? 1 : likelyChange(what, person, days).expected;
  const expected = last ? last.value * grown : undefined;
  // A slip that was saved must not speak for the next one: nobody is twice as heavy as the heaviest of this age.
  // Where nobody knows the age, nothing but the former one tells what is likely.
  const isPossible =
    expected !== undefined &&
    (person.ageDays === undefined ||
      (expected >= usual[0] / SLIP[what] && expected <= usual[2] * SLIP[what]));
  const then = isPossible ? expected : undefined;
  const low = then ?? (person.isPremature && what === 'weight' ? SMALLEST_KG : usual[1]);
  const high = then ?? usual[1];
  if (value >= low / SLIP[what] && value <= high * SLIP[what]) return '';
  return questionAbout(what, value, person, isPossible ? undefined : usual, last);
}

/** Usual weights in grams at birth, by weeks of pregnancy. Source: Fenton 2013. */
const AT_BIRTH = [
  [24, 600],
  [28, 1100],
  [32, 1800],
  [36, 2600],
  [40, 3400],
] as const;
function usualAtBirth(weeks: number): number {
  const at = AT_BIRTH.findIndex(([until]) => until >= weeks);
  const [toWeeks, to] = AT_BIRTH.at(at)!;
  const [fromWeeks, from] = AT_BIRTH[at - 1] ?? [toWeeks, to];
  return at <= 0 ? to : from + ((weeks - fromWeeks) / (toWeeks - fromWeeks)) * (to - from);
}

/** Hardly any baby is born alive with less. Source: WHO, which has births registered from here on. */
const LIGHTEST_GRAMS = 500;

/** The same for a baby that has just been born: "350 g at 39 weeks? Usual are about 3200 g." */
export function askAboutBirthWeight(grams: number, weeks?: number): string {
  const usual = usualAtBirth(weeks ?? AT_BIRTH.at(-1)![0]);
  // Without the weeks a tiny baby can be right, and 320 for 3200 cannot.
  const least = weeks === undefined ? LIGHTEST_GRAMS : usual / 2;
  if (grams >= least && grams <= usual * 2) return '';
  if (weeks === undefined) return `${grams}\u00A0g?`;
  return `${grams}\u00A0g at ${counted(weeks, 'week')}? Usual are about ${Math.round(usual / 100) * 100}\u00A0g.`;
}
