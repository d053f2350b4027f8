import { typedNumber } from '#core/kit/typedNumber';
import { toOneDecimal } from '../shared/vitals/vitalNumbers';

export type TemperatureScale = 'C' | 'F';

/** Both included. */
export type Limits = readonly [min: number, max: number];

/** The ruler shows what is usual; people in their worst hour have values beyond it. */
export interface GaugeRange {
  min: number;
  max: number;
  step: number;
  /** What the scale shows before there is a value. */
  usual: number;
  /** What a person can have at all. */
  possible: Limits;
}

export const TEMPERATURE_RANGES: Record<TemperatureScale, GaugeRange> = {
  C: { min: 35, max: 42, step: 0.2, usual: 37, possible: [20, 46] },
  F: { min: 95, max: 107, step: 0.2, usual: 98.6, possible: [68, 114.8] },
};

export const PRESSURE_RANGES: Record<'systolic' | 'diastolic', GaugeRange> = {
  systolic: { min: 50, max: 260, step: 1, usual: 120, possible: [0, 350] },
  diastolic: { min: 20, max: 160, step: 1, usual: 80, possible: [0, 250] },
};

export const isWithin = (value: number, [min, max]: Limits): boolean => value >= min && value <= max;

export const tickCount = ({ min, max, step }: GaugeRange): number => Math.round((max - min) / step) + 1;

/** The tick of a value; one beyond the scale stands at its end. */
export const tickOf = (value: number, { min, max, step }: GaugeRange): number =>
  Math.round((Math.min(max, Math.max(min, value)) - min) / step);

export const valueOfTick = (tick: number, { min, step }: GaugeRange): number =>
  toOneDecimal(min + step * tick);

/** A typed value as it is kept, also beyond the scale; null when the text is no number. */
export function typedValue(text: string, { step }: GaugeRange): number | null {
  const number = typedNumber(text);
  if (number === undefined) return null;
  return step < 1 ? toOneDecimal(number) : Math.round(number);
}

const toFahrenheit = (celsius: number) => (9 * celsius) / 5 + 32;

export const inScale = (value: number, scale: TemperatureScale): number =>
  toOneDecimal(scale === 'F' ? toFahrenheit(value) : (5 * (value - 32)) / 9);

export function temperatureColor(value: number, scale: TemperatureScale): string {
  const fahrenheit = scale === 'F' ? value : toFahrenheit(value);
  if (fahrenheit < 97) return 'blue';
  if (fahrenheit <= 99) return 'yellow';
  return fahrenheit <= 100.4 ? 'orange' : 'red';
}
