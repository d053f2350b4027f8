import { daysOfCourse, isOnceOnly, rhythmOf } from '#areas/pharmacy/services/currentMedicines';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { isOneOf } from '#core/clinical/medicineClasses';
import { wantedIn, wordedFrequency } from '#core/clinical/medicineFacts';
import { wallTime } from '../kit/query';
import { hourOf, OWN_ZONE } from '../kit/wallClock';

const HOUR = 3_600_000;

const dayIn = (moment: number, zone: string) => wallTime(moment, zone).slice(0, 10);

/** The hours of the day at which a medicine is given. */
const HOURS: Record<string, readonly number[]> = {
  'once daily': [10],
  'twice daily': [8, 20],
  'three times daily': [8, 14, 20],
  'four times daily': [6, 12, 18, 22],
  'every 4 hours': [2, 6, 10, 14, 18, 22],
  'every 6 hours': [0, 6, 12, 18],
  'every 8 hours': [6, 14, 22],
  'every 12 hours': [8, 20],
};
const ONCE_A_DAY = 10;
const IS_DAY = /^\d{4}-\d\d-\d\d$/;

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

/** "At night", "every morning and evening". What says more, such as half a tablet in the evening, nobody guesses. */
function hoursIn(rhythm: string): readonly number[] {
  const text = withHours(rhythm);
  const words = text.split(/[\s,]+/).filter(word => word !== '' && !BETWEEN.test(word));
  const hours = hoursOf(words);
  // "At night, after dinner" is one dose, "after dinner and at night" are two.
  const isUnclear = hours.includes(22) && /@1[789]/.test(text) && !/\band\b/.test(text);
  return words.every(word => isMeal(word) || PARTS_OF_DAY.has(word)) && !isUnclear ? hours : [];
}

const AT_MEALS: Readonly<Record<string, readonly number[]>> = {
  'once daily': [MEALS.breakfast],
  'twice daily': [MEALS.breakfast, MEALS.dinner],
  'three times daily': Object.values(MEALS),
};
/** "Two hours after food" means an empty stomach, and so does "an hour before or two after it". */
const WITH_FOOD = /\b(before|with|after) (?:(?:each|every|a|the|your|main) )*(?:food|meals?|eating)\b/;

/**
 * "Once daily" with "At bedtime" beside it: the hour that the instructions name, where they name one. "With food" means
 * the meals, of which there are three.
 */
function hoursBeside(rhythm: string, wanted: string): readonly number[] | undefined {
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
  if (meals.length === 1 && beside !== 'before') return undefined;
  return meals.map(hour => hour + BESIDE_MEAL[beside]);
}

interface Planned {
  _id: string;
  medicationName?: unknown;
  frequency?: unknown;
  /** Says how often where no code does. */
  instructions?: unknown;
  /** When a ward plans its own moments. */
  doseTimes?: unknown;
  startDate?: unknown;
  createdAt?: unknown;
  dispensedAt?: unknown;
  /** Of the course; without one it goes on until somebody ends it. */
  duration?: unknown;
}

export interface DoseTime {
  slotId: string;
  at: number;
}

/** The one slot of a single dose: it stays the same when its order gets another start. */
export const onceSlotOf = ({ _id }: Pick<Planned, '_id'>): string => `${_id}.once`;

/** A single dose is due as it is prescribed, or at the later start of its order. */
function onceAt({ startDate, createdAt }: Planned, zone: string): number | undefined {
  const prescribed = Date.parse(String(createdAt ?? ''));
  const start = String(startDate ?? '');
  const isDay = IS_DAY.test(start);
  // A day alone names no hour: today it is now, later it is when the others get theirs.
  const isToCome = isDay && !(prescribed && start <= dayIn(prescribed, zone));
  const begins = isToCome ? hourOf(start, ONCE_A_DAY, zone) : isDay ? Number.NaN : Date.parse(start);
  const known = [prescribed, begins].filter(time => !Number.isNaN(time));
  return known.length > 0 ? Math.max(...known) : undefined;
}

/** Given an hour before a meal, insulin lowers the sugar before anybody eats: it is due as the meal comes. */
const besideMeal = ({ medicationName }: Planned, text: string): string =>
  text.includes('before') && isOneOf('insulins', { name: String(medicationName ?? '') })
    ? text.replace(/\bbefore\b(?! (?:bed|sleep))/g, 'with')
    : text;

/** On which days of the week, and at which hours. */
function planOf(order: Planned): { weekdays: number[]; hours: readonly number[] } {
  const rhythm = besideMeal(order, wordedFrequency(rhythmOf(order)).replace(/ a day$/, ' daily'));
  const wanted = besideMeal(order, wantedIn(order.instructions));
  const weekdays = weekdaysIn(rhythm);
  if (weekdays.length > 0) return { weekdays, hours: hoursBeside('once daily', wanted) ?? [ONCE_A_DAY] };
  return { weekdays, hours: hoursBeside(rhythm, wanted) ?? HOURS[rhythm] ?? hoursIn(rhythm) };
}

/** Whether anybody but the order's own words tells when it is given. */
export const isPlanned = (order: Planned): boolean =>
  Array.isArray(order.doseTimes) || isOnceOnly(order) || planOf(order).hours.length > 0;

/** The moments that a plan names from one moment to another. */
function hoursWithin(order: Planned, from: number, to: number, zone: string): number[] {
  const { weekdays, hours } = planOf(order);
  const found: number[] = [];
  for (let noon = hourOf(dayIn(from, zone), 12, zone); noon - 12 * HOUR <= to; noon += 24 * HOUR) {
    const day = dayIn(noon, zone);
    if (weekdays.length > 0 && !weekdays.includes(new Date(`${day}T00:00:00Z`).getUTCDay())) continue;
    for (const hour of hours) found.push(hourOf(day, hour, zone));
  }
  return found.filter(at => at >= from && at <= to);
}

/** Three days of one dose a day are three doses: they count from the first one, and who is supplied later takes it later. */
function endOfCourse(order: Planned, began: readonly number[], zone: string): number {
  const days = order.duration ? daysOfCourse(medicationOrderOf({ ...order })) : undefined;
  const known = [...began, Date.parse(String(order.dispensedAt ?? ''))].filter(time => !Number.isNaN(time));
  if (!days || known.length === 0) return Number.POSITIVE_INFINITY;
  const start = Math.max(...known);
  const [first = Number.POSITIVE_INFINITY] = hoursWithin(order, start, start + 8 * 24 * HOUR, zone);
  // Clocks may change meanwhile.
  return first + (days * 24 - 2) * HOUR;
}

/**
 * The planned doses of an order between two moments; none for what is given as needed. A single dose is due until
 * somebody has recorded it, however long ago it was prescribed.
 */
export function doseTimes(order: Planned, from: number, to: number, zone = OWN_ZONE): DoseTime[] {
  const slot = (at: number) => ({ slotId: `${order._id}.${Math.round(at / 60_000)}`, at });
  if (Array.isArray(order.doseTimes))
    return order.doseTimes
      .map(time => Date.parse(String(time)))
      .filter(at => at >= from && at <= to)
      .map(slot);
  if (isOnceOnly(order)) {
    const at = onceAt(order, zone);
    return at !== undefined && at <= to ? [{ slotId: onceSlotOf(order), at }] : [];
  }
  // A start is often only a day, which begins with the ward's: no dose was due before the medicine was prescribed.
  const start = String(order.startDate ?? '');
  const began = [
    IS_DAY.test(start) ? hourOf(start, 0, zone) : Date.parse(start),
    Date.parse(String(order.createdAt ?? '')),
  ].filter(time => !Number.isNaN(time));
  const last = endOfCourse(order, began, zone);
  return hoursWithin(order, Math.max(from, ...began), to, zone)
    .filter(at => at < last)
    .map(slot);
}

/** The shift in which a moment lies: from 6, 14 or 22 o'clock for eight hours. */
export function shiftAround(moment: number, zone = OWN_ZONE): { from: number; to: number } {
  const day = dayIn(moment, zone);
  const begins = [30, 22, 14, 6, -2].map(hour => hourOf(day, hour, zone));
  const at = begins.findIndex(begin => begin <= moment);
  return { from: begins[at]!, to: begins[at - 1]! };
}
