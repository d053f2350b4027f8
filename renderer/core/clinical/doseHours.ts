import { addDays } from '#core/kit/dates';
import { isOneOf } from './medicineClasses';
import { IN_FIGURES, isOnceOnly, rhythmOf, wantedIn, wordedFrequency } from './medicineFacts';

/** The hours of the day at which a medicine is given. */
const HOURS: Record<string, readonly number[]> = {
  'once daily': [10],
  'twice daily': [8, 20],
  'three times daily': [8, 14, 20],
  'four times daily': [6, 12, 18, 22],
  'five times daily': [6, 10, 14, 18, 22],
  'every hour': Array.from({ length: 24 }, (_, hour) => hour),
  'every 2 hours': [0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22],
  'every 3 hours': [0, 3, 6, 9, 12, 15, 18, 21],
  'every 4 hours': [2, 6, 10, 14, 18, 22],
  'every 6 hours': [0, 6, 12, 18],
  'every 8 hours': [6, 14, 22],
  'every 12 hours': [8, 20],
  'every 24 hours': [10],
};
export const ONCE_A_DAY = 10;

const DAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];
const DAY = '(?:sun|mon|tues|wednes|thurs|fri|satur)days?';
/** "once a week, on Monday", "every Tuesday and Friday". What says more, such as every other week, nobody guesses. */
const WEEKLY = new RegExp(
  `^(?:(?:once|twice|\\w+ times) )?(?:(?:a|per|each|every) week|weekly|each|every),? (?:on )?${DAY}(?:(?:,| and|, and) ${DAY})*$`,
);
const weekdaysIn = (rhythm: string): number[] =>
  WEEKLY.test(rhythm) ? DAYS.flatMap((day, at) => (rhythm.includes(day) ? [at] : [])) : [];

const PARTS_OF_DAY = new Map([
  ['morning', 8],
  ['noon', 12],
  ['midday', 12],
  ['evening', 20],
  ['night', 22],
  ['nightly', 22],
  ['bedtime', 22],
  ['mane', 8],
  ['nocte', 22],
]);
const BETWEEN = /^(once|daily|in|the|at|every|each|and)$/;

/** As kitchens usually serve them. */
const MEALS = { breakfast: 7, lunch: 12, dinner: 18 };
const BESIDE_MEAL = { before: -1, with: 0, after: 1 };
type Beside = keyof typeof BESIDE_MEAL;
const NAMED_MEALS =
  /\b(?:(before|with|after) )?(?:(?:the|your) )?(breakfast|lunch|dinner|supper|(?:morning|midday|evening) meal)\b/g;
const MEAL_OF: Readonly<Record<string, number>> = {
  breakfast: MEALS.breakfast,
  lunch: MEALS.lunch,
  dinner: MEALS.dinner,
  supper: MEALS.dinner,
  'morning meal': MEALS.breakfast,
  'midday meal': MEALS.lunch,
  'evening meal': MEALS.dinner,
};

const BEDTIME = /\b(?:before|to) (?:bed|sleep)\b|\bbed[- ]time\b/g;

/** "Before breakfast" as its hour, in a word of its own: "@6". "Before breakfast and dinner" speaks of both. */
function withHours(text: string): string {
  let beside: Beside = 'with';
  return text
    .replace(BEDTIME, 'bedtime')
    .replace(NAMED_MEALS, (_, said: Beside | undefined, meal: string) => {
      beside = said ?? beside;
      return `@${MEAL_OF[meal]! + BESIDE_MEAL[beside]}`;
    });
}

const isMeal = (word: string) => word.startsWith('@');
/** Morning, midday or evening. */
const partOf = (hour: number) => [10, 16, 22].findIndex(end => hour < end);

/** The hours that words name. "In the morning, before breakfast" is one dose, not two: of both the meal tells more. */
function hoursOf(words: readonly string[]): number[] {
  const atMeals = words.filter(isMeal).map(word => Number(word.slice(1)));
  const others = words
    .flatMap(word => PARTS_OF_DAY.get(word) ?? [])
    .filter(hour => !atMeals.some(meal => partOf(meal) === partOf(hour)));
  return [...new Set([...atMeals, ...others])].sort((a, b) => a - b);
}

/** "After dinner and at night" are two doses; "at night, after dinner" is one. */
const DINNER_AND_NIGHT = /@1[789],? and\b|\b(?:night|nightly|bedtime|nocte),? and @1[789]/;

/** "At night", "every morning and evening". What says more, such as half a tablet in the evening, nobody guesses. */
function hoursIn(rhythm: string): readonly number[] {
  const text = withHours(rhythm);
  const words = text.split(/[\s,]+/).filter(word => word !== '' && !BETWEEN.test(word));
  const hours = hoursOf(words);
  const isUnclear = hours.includes(22) && /@1[789]/.test(text) && !DINNER_AND_NIGHT.test(text);
  return words.every(word => isMeal(word) || PARTS_OF_DAY.has(word)) && !isUnclear ? hours : [];
}

const AT_MEALS: Readonly<Record<string, readonly number[]>> = {
  'once daily': [MEALS.breakfast],
  'twice daily': [MEALS.breakfast, MEALS.dinner],
  'three times daily': Object.values(MEALS),
};
/** Between two meals they lower the sugar of somebody who does not eat. */
const LOWERS_SUGAR = 'insulins, sulfonylureas';
const lowersSugar = ({ medicationName }: GivenOrder): boolean =>
  isOneOf(LOWERS_SUGAR, { name: String(medicationName ?? '') });
/** "Two hours after food" means an empty stomach, and so does "an hour before or two after it". */
const WITH_FOOD = /\b(before|with|after) (?:(?:each|every|a|the|your|main) )*(?:food|meals?|eating)\b/;

/**
 * "Once daily" with "At bedtime" beside it: the hour that the instructions name, where they name one. "With food" means
 * the meals, of which there are three.
 */
function hoursBeside(rhythm: string, wanted: string, order: GivenOrder): readonly number[] | undefined {
  const meals = AT_MEALS[rhythm];
  if (!meals) return undefined;
  const text = withHours(wanted);
  const words = text.match(/@\d+|[a-z]+/g) ?? [];
  const named = hoursOf(words);
  // "At night, after dinner", or "with breakfast" and a word on what to measure at night.
  if (named.length > 0)
    return [named, hoursOf(words.filter(isMeal))].find(({ length }) => length === meals.length);
  const beside = WITH_FOOD.exec(text)?.[1] as Beside | undefined;
  if (!beside || (beside === 'after' && /\bhours?\b/.test(text))) return undefined;
  // Any meal will do, and breakfast is over when the morning's round orders it: the first dose would wait a day.
  if (meals.length === 1 && beside !== 'before' && !lowersSugar(order)) return undefined;
  return meals.map(hour => hour + BESIDE_MEAL[beside]);
}

interface GivenOrder {
  medicationName?: unknown;
  frequency?: unknown;
  /** Says how often where no code does. */
  instructions?: unknown;
}

/** Given an hour before a meal, insulin lowers the sugar before anybody eats: it is due as the meal comes. */
const besideMeal = ({ medicationName }: GivenOrder, text: string): string =>
  text.includes('before') && isOneOf('insulins', { name: String(medicationName ?? '') })
    ? text.replace(/\bbefore\b(?! (?:bed|sleep))/g, 'with')
    : text;

/** "Three times daily, after food": what is said of meals stands beside a rhythm that has its hours. */
function partsOf(text: string): [rhythm: string, beside: string] {
  const at = text.search(/,? (?:\w+ (?:minutes?|mins?|hours?) )?(?:before|with|after)\b/);
  return at > 0 && Object.hasOwn(HOURS, text.slice(0, at)) ? [text.slice(0, at), text.slice(at)] : [text, ''];
}

/** On which days of the week, and at which hours. */
export function dosePlanOf(order: GivenOrder): { weekdays: number[]; hours: readonly number[] } {
  const often = wordedFrequency(rhythmOf(order)).replace(/(?<=^\w+(?: times)?) a day\b/, ' daily');
  const [rhythm, beside] = partsOf(besideMeal(order, often));
  const wanted = `${beside}. ${besideMeal(order, wantedIn(order.instructions))}`;
  const weekdays = weekdaysIn(rhythm);
  if (weekdays.length > 0)
    return { weekdays, hours: hoursBeside('once daily', wanted, order) ?? [ONCE_A_DAY] };
  // Whoever orders them several times a day means the meals, also without a word on food.
  const atMeals = rhythm !== 'once daily' && lowersSugar(order) ? AT_MEALS[rhythm] : undefined;
  const usual = atMeals ?? HOURS[rhythm] ?? hoursIn(rhythm);
  return { weekdays, hours: hoursBeside(rhythm, wanted, order) ?? usual };
}

const UNITS: Readonly<Record<string, number>> = { hour: 1, day: 24, week: 7 * 24, month: 30 * 24 };
const COUNTS: Readonly<Record<string, number>> = { ...IN_FIGURES, other: 2, second: 2, third: 3 };
const EACH =
  /^(?:once )?(?:every|each|a|per) (?:(\d+|[a-z]+)(?:(?<=\d)(?:nd|rd|th))? )?(hour|day|week|month)s?$/;
const IN_A_WORD: Readonly<Record<string, string>> = {
  weekly: 'every week',
  fortnightly: 'every 2 weeks',
  monthly: 'every month',
  'alternate days': 'every other day',
};

/** From one dose to the next, where that is more than a day and the words name no day of the week: "every 72 hours", "weekly". */
export function hoursBetween(order: GivenOrder): number | undefined {
  const rhythm = wordedFrequency(rhythmOf(order))
    .toLowerCase()
    .replace(/^(?:once|on) (?=\w+ly$|alternate)/, '');
  const [, count = '1', unit = ''] = EACH.exec(IN_A_WORD[rhythm] ?? rhythm) ?? [];
  const hours = (COUNTS[count] ?? Number(count)) * (UNITS[unit] ?? 0);
  return hours > 24 ? hours : undefined;
}

/** When an order of this day and minute is first given; nothing where that is still today, or no hour is planned. */
export function firstAfterToday(
  order: GivenOrder,
  today: string,
  minutes: number,
): { day: string; hour: number } | undefined {
  const { weekdays, hours } = dosePlanOf(order);
  const [hour] = hours;
  if (hour === undefined || isOnceOnly(order)) return undefined;
  const isMeant = (day: string) =>
    weekdays.length === 0 || weekdays.includes(new Date(`${day}T00:00:00Z`).getUTCDay());
  if (isMeant(today) && hours.some(each => each * 60 >= minutes)) return undefined;
  const day = [1, 2, 3, 4, 5, 6, 7].map(days => addDays(today, days)).find(isMeant)!;
  return { day, hour };
}
