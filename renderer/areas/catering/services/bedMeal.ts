import { isNoKnownAllergy } from '#core/clinical/allergyState';
import { FOOD_ALLERGENS, foodAllergyOf } from '#core/clinical/foodAllergens';
import { ageText } from '#core/display/ages';
import { momentAt } from '#core/display/facilityTime';
import { ageInMonths, timeNow } from '#core/kit/dates';
import type {
  MealAllergyCheck,
  MealDish,
  MealTime,
  MealTotals,
  WardBedLine,
  WardMealSlot,
} from './cateringRecords';

/**
 * What comes to a bed: nothing, the ward's own milk for a baby, a tray without what harms, one that has to be asked about,
 * one that nobody could compare with the allergies, or the tray of the diet.
 */
export type Serve = 'none' | 'milk' | 'safe' | 'check' | 'unchecked' | 'tray';

export interface BedMeal {
  serve: Serve;
  diet: string;
  specialDiet: string;
  /** What a safe meal must not hold. */
  without: readonly string[];
}

interface Bed {
  diet?: string;
  specialDiet?: string;
  /** Nobody has confirmed the diet: the kitchen cooks as for everybody. */
  dietConfirmed?: boolean;
  /** Without one nobody knows the age: the bed gets what everybody gets. */
  dateOfBirth?: string;
  fasting: boolean;
  flag?: string;
  allergens?: readonly string[];
}

const DAY_MS = 86_400_000;

/**
 * What "normal" means for somebody so young: milk alone until six months, soft food until the first birthday. A baby that
 * was born today may be of tomorrow where this runs: the hospital's day has begun earlier.
 */
export function foodForAge(dateOfBirth: string | undefined): 'milk' | 'soft' | 'normal' {
  const months = ageInMonths(dateOfBirth) ?? ageInMonths(dateOfBirth, new Date(timeNow().getTime() + DAY_MS));
  if (months === undefined || months >= 12) return 'normal';
  return months < 6 ? 'milk' : 'soft';
}

/**
 * What a bed gets. Page, statement, labels, trolley and the kitchen's counts all ask here: whoever fasts gets no tray,
 * whatever else is known; then comes the age, then the allergy, and only then the diet.
 */
export function bedMeal(bed: Bed): BedMeal {
  const { diet = 'normal', specialDiet = '', dietConfirmed = true, fasting, flag = '', allergens = [] } = bed;
  const asked = dietConfirmed ? { diet, specialDiet } : { diet: 'normal', specialDiet: '' };
  const food = asked.diet === 'normal' ? foodForAge(bed.dateOfBirth) : 'normal';
  const cooked = food === 'soft' ? { diet: 'soft', specialDiet: '' } : asked;
  if (fasting) return { serve: 'none', ...cooked, without: [] };
  if (food === 'milk') return { serve: 'milk', ...cooked, without: [] };
  if (flag === 'clash') return { serve: 'safe', ...cooked, without: allergens };
  if (flag === 'check' || flag === 'unchecked') return { serve: flag, ...cooked, without: [] };
  return { serve: 'tray', ...cooked, without: [] };
}

const CHILD_MS = 12 * 365.25 * 86_400_000;

/** The age of a child, "7 mo": what "normal" is on a tray depends on it. Empty for all others. */
export const childAge = (dateOfBirth: string, now: number): string =>
  now - Date.parse(dateOfBirth) < CHILD_MS ? ageText(dateOfBirth, new Date(now)) : '';

/** Black "NO MEAL" and red "SAFE MEAL" stand for this and nothing else, wherever they are read. */
export const SERVE_LABELS: Readonly<Record<Serve, string>> = {
  none: 'NO MEAL',
  milk: 'Milk only, no tray',
  safe: 'SAFE MEAL',
  check: 'Check tray',
  unchecked: 'Not checked',
  tray: 'Tray',
};

interface Fast {
  fasting: boolean;
  fastingFrom?: string | null;
  fastingUntil?: string | null;
}

/** A fast without a beginning has begun, one without an end goes on until a nurse ends it. */
export const fastsAt = ({ fasting, fastingFrom, fastingUntil }: Fast, moment: number): boolean =>
  fasting &&
  (!fastingFrom || Date.parse(fastingFrom) <= moment) &&
  (!fastingUntil || Date.parse(fastingUntil) > moment);

/** It holds, or is still to begin: one with an end ends by itself. */
export const isFastOn = ({ fasting, fastingUntil }: Fast, moment: number): boolean =>
  fasting && !(fastingUntil && Date.parse(fastingUntil) <= moment);

/** The meals of a day that somebody fasts for. */
export const mealsFasted = (fast: Fast, date: string, times: readonly MealTime[], zone?: string): string[] =>
  times
    .filter(({ serveAt }) => fastsAt(fast, Date.parse(momentAt(date, serveAt, zone))))
    .map(({ meal }) => meal);

const LATE_MS = 2 * 3_600_000;

interface Trolley {
  dispatchedAt?: string;
  receivedAt?: string;
}

const dueAt = (servedAt: number, trolley: Trolley | undefined): number =>
  trolley?.dispatchedAt ? Math.max(servedAt, Date.parse(trolley.dispatchedAt)) : servedAt;

/** A trolley that has not left can still come, however late it is, until the ward got a later one. */
const canStillLeave = (trolley: Trolley | undefined, later: readonly (Trolley | undefined)[]): boolean =>
  !trolley?.dispatchedAt && !later.some(each => each?.dispatchedAt || each?.receivedAt);

/**
 * When a meal is eaten: a trolley that is late finds whoever has begun to fast since it was due. As long as it can still leave
 * that is now; one for which nobody signs is eaten within two hours. `later` are the ward's next trolleys of that day.
 */
export function eatenAt(
  servedAt: number,
  delivery: Trolley | undefined,
  now: number,
  later: readonly (Trolley | undefined)[] = [],
): number {
  if (delivery?.receivedAt) return Date.parse(delivery.receivedAt);
  const due = dueAt(servedAt, delivery);
  const latest = canStillLeave(delivery, later) ? Number.POSITIVE_INFINITY : due + LATE_MS;
  return Math.min(Math.max(now, due), latest);
}

/**
 * The meals that a change can still reach. A trolley that nobody has marked must not hold ward and kitchen at lunch in the
 * evening: its time ends with the orders of the next meal. The day's last one can come late.
 */
export const mealsToCome = <Meal extends { cutoffPassed: boolean }>(
  meals: readonly Meal[],
  trolleyOf: (meal: Meal) => Trolley & { servedAt: number },
  now: number,
): Meal[] => {
  const trolleys = meals.map(trolleyOf);
  return meals.filter((_, index) => {
    const trolley = trolleys[index]!;
    const next = meals[index + 1];
    if (trolley.receivedAt || !next) return !trolley.receivedAt;
    // Of a meal without its hour nobody can say that it is over.
    const isLate = now >= dueAt(trolley.servedAt, trolley) + LATE_MS;
    return !isLate || (!next.cutoffPassed && canStillLeave(trolley, trolleys.slice(index + 1)));
  });
};

/** What on record could be about food. */
export const foodAllergies = (allergies: readonly string[]): string[] =>
  allergies.filter(text => !isNoKnownAllergy(text) && foodAllergyOf(text, FOOD_ALLERGENS));

/** Whether every dish of a meal says what it holds: only then does silence mean that nothing speaks against it. */
const saysAllergens = (dishes: readonly Pick<MealDish, 'allergens'>[]): boolean =>
  dishes.length > 0 && dishes.every(({ allergens }) => allergens.length > 0);

type Line = Pick<
  WardBedLine,
  | 'allergies'
  | 'checks'
  | 'diet'
  | 'specialDiet'
  | 'dietConfirmed'
  | 'dateOfBirth'
  | 'fasting'
  | 'fastingFrom'
  | 'fastingUntil'
>;

/** What the server found for a meal, completed where it is silent. */
export function checkOf(
  line: Line,
  slot: Pick<WardMealSlot, 'meal' | 'dishes'>,
  servedAt: number,
): MealAllergyCheck {
  const found = line.checks.find(({ meal }) => meal === slot.meal);
  const isOpen = !found?.flag && foodAllergies(line.allergies).length > 0 && !saysAllergens(slot.dishes);
  return {
    meal: slot.meal,
    allergens: found?.allergens ?? [],
    dish: found?.dish ?? '',
    flag: isOpen ? 'unchecked' : (found?.flag ?? ''),
    fasting: found ? found.fasting : fastsAt(line, servedAt),
    missed: found?.missed ?? false,
  };
}

/** What a line of a ward gets at a meal. */
export function mealOfLine(line: Line, meal: string): BedMeal {
  const check = line.checks.find(each => each.meal === meal);
  return bedMeal({
    ...line,
    fasting: check?.fasting ?? line.fasting,
    flag: check?.flag,
    allergens: check?.allergens,
  });
}

/** The trays of a ward for a meal; `meals` is the sum of the diets, without those who fast and those on milk. */
export function countWardMeals(lines: readonly Line[], meal: string): MealTotals {
  const totals = { patients: lines.length, meals: 0, normal: 0, soft: 0, special: 0, fasting: 0 };
  const specialByType: Record<string, number> = {};
  for (const line of lines) {
    const { serve, diet, specialDiet } = mealOfLine(line, meal);
    if (serve === 'none') {
      totals.fasting += 1;
      continue;
    }
    if (serve === 'milk') continue;
    totals.meals += 1;
    const kind = diet === 'soft' || diet === 'special' ? diet : 'normal';
    totals[kind] += 1;
    if (kind === 'special') specialByType[specialDiet] = (specialByType[specialDiet] ?? 0) + 1;
  }
  return { ...totals, specialByType };
}

/** Babies who get milk on the ward: whoever is neither counted with a tray nor as fasting. */
export const onMilk = ({ patients, meals, fasting }: MealTotals): number =>
  Math.max(0, (patients ?? 0) - meals - fasting);
