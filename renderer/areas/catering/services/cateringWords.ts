export const CATERING_MEALS = ['breakfast', 'lunch', 'dinner'] as const;

export const CATERING_MEAL_LABELS: Readonly<Record<string, string>> = {
  breakfast: 'Breakfast',
  lunch: 'Lunch',
  dinner: 'Dinner',
};

export const mealLabel = (meal: string): string => CATERING_MEAL_LABELS[meal] ?? meal;
/** In the middle of a sentence. */
export const mealWord = (meal: string): string => mealLabel(meal).toLowerCase();

export const MENU_DIETS = ['normal', 'soft', 'special'] as const;

export const CATERING_DIET_LABELS: Readonly<Record<string, string>> = {
  normal: 'Normal',
  soft: 'Light or soft',
  fasting: 'Fasting',
};

/** "Special: diabetic" */
export function dietLabel(diet: string, specialDiet = ''): string {
  if (diet !== 'special') return CATERING_DIET_LABELS[diet] ?? 'Normal';
  return specialDiet ? `Special: ${specialDiet.toLowerCase()}` : 'Special';
}

export const DIET_COLORS: Readonly<Record<string, string>> = { special: 'violet', soft: 'orange' };

export const WEEKDAY_NAMES = 'Monday Tuesday Wednesday Thursday Friday Saturday Sunday'.split(' ');
export const DAY_LABELS = WEEKDAY_NAMES.map(name => name.slice(0, 3));

/** What screens of the kitchen follow. */
export const CATERING_COLLECTIONS = [
  'catering',
  'catering-ward',
  'catering-kitchen',
  'catering-requests',
  'catering-stock',
];

export const FASTING_REASONS = ['Before a procedure', 'Before theatre', 'Before a test', "Doctor's order"];

/** A dish of which somebody has said that it holds none of the allergens: an empty list says that nobody has looked. */
export const NO_ALLERGENS = 'None';

/** What a department may ask for; requests hold these very texts. */
export const CATERING_NEEDS = ['Morning tea', 'Lunch', 'Afternoon tea', 'Dinner', 'Drinks'];

export const STOCK_MOVEMENT_TYPE_LABELS: Readonly<Record<string, string>> = {
  opening: 'Opening balance',
  received: 'Received',
  issued: 'Issued',
  adjusted: 'Adjustment',
};

/** "K 1234.50"; empty for what has no amount. */
export function formatOpsMoney(value: number | '' | null | undefined, currency = 'K'): string {
  if (value === '' || value === null || value === undefined) return '';
  return `${currency || 'K'} ${Number(value).toFixed(2)}`;
}

export const isCateringRequestOpen = (status: string): boolean => status === 'new' || status === 'sent';
