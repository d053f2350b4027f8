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

/** Bags and kilograms come in parts, and 0.3 less 0.1 less 0.2 is nothing: else the last of it could not be issued. */
export const stockAmount = (amount: number): number => Math.round(amount * 1000) / 1000;

/** "K 1234.50"; empty for what has no amount. */
export function formatOpsMoney(value: number | '' | null | undefined, currency = 'K'): string {
  if (value === '' || value === null || value === undefined) return '';
  return `${currency || 'K'} ${Number(value).toFixed(2)}`;
}

export const isCateringRequestOpen = (status: string): boolean => status === 'new' || status === 'sent';

/** A paper of the kitchen, as the server makes it. */
export interface CateringReport {
  key: string;
  label: string;
  /** What it is asked for, in the order of its fields. */
  params: readonly string[];
  schedulable?: boolean;
  /** The code of the paper form that it looks like. */
  form?: string;
}

export const CATERING_REPORT_CATALOGUE: readonly CateringReport[] = [
  { key: 'meal-count', label: 'Meal count', params: ['date', 'meal'], schedulable: true, form: 'CS1' },
  {
    key: 'bed-statement',
    label: 'Daily bed statement',
    params: ['date', 'wardId'],
    schedulable: true,
    form: 'CS2',
  },
  { key: 'tray-labels', label: 'Tray labels', params: ['date', 'meal', 'wardId'] },
  { key: 'menu', label: 'Weekly menu', params: ['weekStart'], schedulable: true },
  { key: 'request-slip', label: 'Request slip', params: ['id'], form: 'CS4' },
  { key: 'requisition', label: 'Requisition', params: ['id'], form: 'FF3' },
  { key: 'stock-card', label: 'Stock card', params: ['itemId'], form: 'SC1' },
  { key: 'consumption', label: 'Daily consumption', params: ['date'], schedulable: true, form: 'CS5' },
  { key: 'meals-served', label: 'Meals served', params: ['month'], schedulable: true },
  { key: 'requests', label: 'Catering requests', params: ['from', 'to'], schedulable: true },
];
