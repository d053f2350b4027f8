import { type DisplayPreferences, displayPreferences } from './preferences';

/** What people read in units of their own choice; records hold °C, mg/dL, kg and cm. */
export type MeasureKind = 'temperature' | 'glucose' | 'weight' | 'height';

interface Unit {
  unit: string;
  from: (recorded: number) => number;
  decimals: number;
}

const as = (unit: string, decimals: number, factor = 1): Unit => ({
  unit,
  decimals,
  from: recorded => recorded * factor,
});

const INCHES_PER_CM = 1 / 2.54;
const fahrenheit: Unit = { unit: '°F', decimals: 1, from: celsius => (celsius * 9) / 5 + 32 };

const UNITS: Record<MeasureKind, (chosen: DisplayPreferences) => Unit> = {
  temperature: ({ temperature }) => (temperature === 'F' ? fahrenheit : as('°C', 1)),
  glucose: ({ bloodGlucose }) => (bloodGlucose === 'mmol/L' ? as('mmol/L', 1, 1 / 18.016) : as('mg/dL', 0)),
  weight: ({ heightWeight }) => (heightWeight === 'imperial' ? as('lb', 1, 2.20462) : as('kg', 2)),
  height: ({ heightWeight }) => (heightWeight === 'imperial' ? as('in', 1, INCHES_PER_CM) : as('cm', 1)),
};

const unitFor = (kind: MeasureKind) => UNITS[kind](displayPreferences());

/** The unit alone, for the head of a column or an axis. */
export const measureUnit = (kind: MeasureKind): string => unitFor(kind).unit;

/** The number alone, in that unit: never without it nearby. */
export function measureNumber(kind: MeasureKind, recorded: number): number {
  const { from, decimals } = unitFor(kind);
  return Number(from(recorded).toFixed(decimals));
}

const PARTED =
  /(\d) (?=[×%°]|(?:mg|g|kg|ng|mcg|µg|micrograms?|mL|L|units?|IU|[mµ]mol|mmHg|bpm|puffs?)(?![a-z]))/gi;
/** "400mg", as many write a strength; a code such as "IBU400MG" is none. */
const JOINED =
  /(?<![\p{L}\d.,_-])(\d[\d.,]*)(?=(?:[mM][gG]|mcg|MCG|[µkn]?g|m[lL]|ML|IU|iu|units?|mmol)(?![\p{L}\d]))/gu;
/** "Ibuprofen 400 mg" for "Ibuprofen 400mg". */
export const withBlanks = (text: string): string => text.replace(JOINED, '$1 ');
/** A text such as "Ibuprofen 400 mg", in which a line never ends between number and unit. */
export const unparted = (text: string): string => withBlanks(text).replace(PARTED, '$1\u00a0');

const POWERS = '⁰¹²³⁴⁵⁶⁷⁸⁹';
const raised = (power: string) => power.replace(/./g, sign => POWERS[Number(sign)] ?? '⁻');

/** Units as people write them: "14 x10^9/L" reads "14 ×10⁹/L". Records, and what is sent, keep them as they came. */
export const readableUnits = (text: string): string =>
  text
    .replace(
      /((?<![a-z])[x×] ?)?10(?:\^|\*(?=\d+\/))(-?\d+)/gi,
      (_, times: string | undefined, power: string) => `${times ? '×' : ''}10${raised(power)}`,
    )
    .replace(/(?<=[a-z])\^(-?\d+)/gi, (_, power: string) => raised(power));

/** Number and unit, which no line break may part. */
export const withUnit = (value: number | string, unit: string): string =>
  `${value}\u00a0${readableUnits(unit)}`;

function formatMeasure(kind: MeasureKind, recorded: number | null | undefined, missing: string): string {
  if (typeof recorded !== 'number' || !Number.isFinite(recorded)) return missing;
  return withUnit(measureNumber(kind, recorded), measureUnit(kind));
}

/** "37.2 °C" or "99 °F", from °C. */
export const formatTemperature = (celsius?: number | null, missing = '—'): string =>
  formatMeasure('temperature', celsius, missing);

/** "142 mg/dL" or "7.9 mmol/L", from mg/dL. */
export const formatGlucose = (mgPerDl?: number | null, missing = '—'): string =>
  formatMeasure('glucose', mgPerDl, missing);

/** "3.25 kg" or "7.2 lb", from kg. */
export const formatWeight = (kilograms?: number | null, missing = '—'): string =>
  formatMeasure('weight', kilograms, missing);

/** "172 cm" or "5 ft 8 in", from cm. */
export function formatHeight(centimetres?: number | null, missing = '—'): string {
  const text = formatMeasure('height', centimetres, missing);
  const inches = Math.round((centimetres ?? 0) * INCHES_PER_CM);
  // Small children are measured in inches alone.
  if (measureUnit('height') !== 'in' || text === missing || inches < 36) return text;
  return `${withUnit(Math.floor(inches / 12), 'ft')}\u00a0${withUnit(inches % 12, 'in')}`;
}
